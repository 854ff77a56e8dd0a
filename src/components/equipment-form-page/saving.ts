/** Sends the form, and leads on from there. */
import { confirm } from '@/composables/asking/confirm'
import { backOr, untilOnTop } from '@/composables/screen/leave'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { equipmentTitle } from '@/records/localized-record'
import type { Attempt, Equipment } from '@/types'
import { createEquipment, getEquipment, getEquipments, updateEquipment } from '@/utils/api'
import { returnToEquipment, type ViewMode } from '@/utils/navigation/equipment-screen'
import { translate as t } from '@/utils/i18n'
import { findArrived } from '@/utils/offline/arrival'
import { can } from '@/utils/permissions'
import { soon } from '@/utils/within'
import type { EquipmentWriteBody } from './record'

/**
 * Partial, since the callers and the search below may lack single fields, the code above all.
 */
type Body = Partial<EquipmentWriteBody>

/** The equipment that a request without an answer has created after all. */
async function findCreated(body: Body, attempt: Attempt): Promise<Equipment | undefined> {
  // With a code the one record is asked for directly, and a 404 means that nothing has arrived.
  // Other errors are passed on, so a failed search isn't mistaken for "not created". Without a
  // code the 50 newest records matching the name are compared.
  const { equipment_id: code, name } = body
  const newest = { keyword: name, page: 1, page_size: 50, sort_by: 'created_at', order: 'desc' }
  const records = code
    ? await getEquipment(code).then(
        (found) => [found],
        (error: { status?: number }) => (error.status === 404 ? [] : Promise.reject(error)),
      )
    : (await getEquipments(newest)).rows
  return findArrived(records, body, ['name', 'category_id', 'asset_number'], attempt)
}

export interface TriedCreate extends Tried {
  /** What was sent last. */
  sent?: Body
}

export interface Created {
  equipment: Equipment
  /** An earlier try with another code has arrived after all: what was entered since then isn't sent. */
  former: boolean
}

/** Creates it once, whatever the network does, with what was entered last. */
export function useCreate(tried: TriedCreate = { unsure: {} }) {
  const write = useSureWrite<Equipment>(tried)
  // Kept between calls: when the create succeeds but the update after it fails, the next call goes
  // on with the update instead of creating again.
  let made: Equipment | undefined

  const find = (attempt: Attempt) => findCreated(tried.sent!, attempt)

  return async (body: Body): Promise<Created> => {
    const code = tried.sent?.equipment_id
    // Writes are filed under their code. If "A-1" was sent and "A-2" is entered now, the search
    // has to run under "A-1" before anything is sent under "A-2".
    if (code !== body.equipment_id) {
      // Codes can't be changed later: the same crane would stand there twice.
      const former = await write.lookFor(String(code), find)
      if (former) return { equipment: former, former: true }
      made = undefined
    }
    made ??= await write(
      String(body.equipment_id),
      () => {
        // Set before the request goes out, so that a try that fails still leaves behind what find
        // has to look for.
        tried.sent = body
        return createEquipment(body)
      },
      find,
    )
    // They differ when an earlier try turned out to have arrived, or when the form was changed
    // after creating: sent with name "Crane", now "Crane 2", only an update follows. Both must
    // list their keys in the same order to count as equal.
    if (JSON.stringify(tried.sent) !== JSON.stringify(body)) {
      await updateEquipment(made.equipment_id, { ...body, equipment_id: undefined })
      // Only after the update has succeeded. If it throws, the difference remains and the next
      // call sends it again.
      tried.sent = body
    }
    return { equipment: made, former: false }
  }
}

export function useLeaving(page: pages.Page, returnTo: ViewMode) {
  const onTop = () => untilOnTop(page)
  // Gives the message 450 ms, then waits for the page to be on top before the caller navigates.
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
    async foundFormer({ equipment_id: id }: Equipment): Promise<void> {
      toast(t('equipmentForm.createdBefore', { id }), { duration: 4000 })
      await onTop()
      show(id)
    },
    /** Offers to add the components that its template asks for. */
    async created(saved: Equipment): Promise<void> {
      toast(t('equipmentForm.createSuccess'), { icon: 'success' })
      const id = String(saved.equipment_id || saved.id || '')
      // The reply to a create may lack fields that the check below needs. Whatever is found
      // overrides the saved values; finding nothing leaves them as they are.
      const found = id && (await soon(getEquipment(id)))
      const equipment = { ...saved, ...found }
      // A missing is_component counts as 0, so it doesn't rule out the offer, while 1 or "1" does.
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
      // Only an explicit false ends here. If the redirect fails, the equipment is shown all the
      // same.
      if (answer === false) return show(id)
      await pages
        .redirect('equipment-generate', { equipment_id: id, return_view_mode: returnTo })
        .catch(() => show(id))
    },
  }
}
