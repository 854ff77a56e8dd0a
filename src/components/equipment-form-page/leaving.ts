/** Leads on from the form when the server has the equipment. */
import { confirm } from '@/composables/asking/confirm'
import { backOr, untilOnTop } from '@/composables/screen/leave'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { equipmentTitle } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { getEquipment } from '@/utils/api'
import { returnToEquipment, type ViewMode } from '@/utils/navigation/equipment-screen'
import { translate as t } from '@/utils/i18n'
import { can } from '@/utils/permissions'
import { soon } from '@/utils/within'

/**
 * Brings together the ways out of the form after a save. Toasts come first, so the news is on the
 * screen while the way out waits for the page to be on top.
 */
export function useLeaving(page: pages.Page, returnTo: ViewMode) {
  const onTop = () => untilOnTop(page)
  // Gives the toast 450 ms before going on, then also waits until the page is on top, since
  // another screen may have come over it in that time.
  async function pause(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, 450))
    await onTop()
  }

  const show = (id: string) => returnToEquipment(returnTo, id)

  return {
    async updated(): Promise<void> {
      toast(t('equipmentForm.editSuccess'), { icon: 'success' })
      await pause()
      await backOr(() => pages.replaceAll('equipment'))
    },
    /** An earlier try has arrived with another code: those can't be changed. */
    async foundFormer(id: string): Promise<void> {
      toast(t('equipmentForm.createdBefore', { id }), { duration: 4000 })
      await onTop()
      await show(id)
    },
    /** Offers to add the components that its template asks for. */
    async created(saved: Equipment): Promise<void> {
      toast(t('equipmentForm.createSuccess'), { icon: 'success' })
      const id = saved.equipment_id
      // The saved reply is the base and the record read afterwards goes over it. When nothing was
      // read, spreading `undefined` adds nothing and the reply alone decides.
      const found = id && (await soon(getEquipment(id)))
      const equipment = { ...saved, ...found }
      // `is_component` may come as a number, a text or a boolean: `Number(true)` and `Number('1')`
      // both give 1. A missing one counts as 0, so the equipment is no component.
      const mayGenerate =
        id &&
        equipment.structure_template_id &&
        Number(equipment.is_component ?? 0) !== 1 &&
        can('equipment:generate_components')
      if (!mayGenerate) {
        await pause()
        return show(id)
      }
      await onTop()
      const answer = await confirm({
        title: t('equipmentForm.generateConfirmTitle'),
        message: t('equipmentForm.generateConfirmContent', { name: equipmentTitle(equipment) || id }),
        ok: t('equipmentForm.generateConfirmOk'),
        cancel: t('equipmentForm.generateConfirmCancel'),
      })
      await onTop()
      // Just an explicit `false` declines. With another answer the way leads on to generating, and
      // if that redirect fails, the equipment is shown instead, as it has been created in either
      // case.
      if (answer === false) return show(id)
      await pages
        .redirect('equipment-generate', { equipment_id: id, return_view_mode: returnTo })
        .catch(() => show(id))
    },
  }
}
