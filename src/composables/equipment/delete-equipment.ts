/** Deleting an equipment: asked first, and told what stands in the way. */
import type { Ref } from 'vue'
import { toast } from '@/platform/messages/toast'
import type { Equipment } from '@/types'
import { equipmentTitle } from '@/records/localized-record'
import { deleteEquipment, getEquipment } from '@/utils/api'
import { orGone, orNull, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { can, requirePermission } from '@/utils/permissions'
import { useBusy } from '../screen/busy'
import { confirm } from '../asking/confirm'
import { failureWords } from '../writing/failure-words'
import { useSureWrite } from '../writing/sure-write'

/** Data that refers to the equipment, as the server counts it. */
interface EquipmentReference {
  type?: string
  count?: number
}

export interface DeletionTexts {
  noPermission: string
  title: string
  /** Names the equipment where the message doesn't. */
  about?: string
  message: string
  ok: string
  done: string
  failed: string
  /** The dialog that tells why the equipment can't be deleted. */
  blocked(references: EquipmentReference[]): { message: string; ok: string }
}

const referenceKeys: Readonly<Record<string, string>> = {
  work_orders: 'equipment.delete.refWorkOrders',
  maintenance_plans: 'equipment.delete.refMaintenancePlans',
  inspection_bindings: 'equipment.delete.refInspectionBindings',
  inspection_binding_cache: 'equipment.delete.refInspectionBindingCache',
  structure_children: 'equipment.delete.refStructureChildren',
  component_children: 'equipment.delete.refComponentChildren',
}

export function referenceLabel(type: string | undefined): string {
  if (!type) return '-'
  return Object.hasOwn(referenceKeys, type) ? translate(referenceKeys[type]!) : type
}

const popupTexts = (equipment: Equipment): DeletionTexts => ({
  noPermission: 'equipment.noDeletePermission',
  title: translate('equipment.delete.confirmTitle'),
  message: translate('equipment.delete.confirmContent', { name: equipmentTitle(equipment) }),
  ok: translate('common.delete'),
  done: translate('equipment.delete.success'),
  failed: translate('equipment.delete.failed'),
  blocked(references) {
    const lines = references.map(({ type, count }) => `• ${referenceLabel(type)}: ${count ?? 0}`)
    return {
      message: `${translate('equipment.delete.blockedHint')}\n\n${lines.join('\n') || '-'}`,
      ok: translate('common.confirm'),
    }
  },
})

interface EquipmentDeletionOptions {
  /** Closes and reloads what showed the equipment. The equipment marker is written by then. */
  done(equipment: Equipment): unknown
  texts?(equipment: Equipment): DeletionTexts
  /** Tells any other failure; by default as a toast. */
  tell?(message: string): unknown
}

interface EquipmentDeletion {
  /** Read afresh each time. */
  allowed(): boolean
  deleting: Readonly<Ref<boolean>>
  remove(equipment: Equipment | null): Promise<void> | undefined
}

export function useEquipmentDeletion(options: EquipmentDeletionOptions): EquipmentDeletion {
  const { done, texts: textsOf = popupTexts, tell = (message) => toast(message) } = options
  const { busy, run, whenFree } = useBusy()
  const write = useSureWrite<unknown>()

  /** Resolves with what follows when the question is gone. */
  async function remove(equipment: Equipment, texts: DeletionTexts): Promise<() => unknown> {
    const id = equipment.equipment_id
    const say = failureWords()
    try {
      await write(
        id,
        () => orGone(deleteEquipment(id)),
        async () => (await orNull(getEquipment(id))) === null || undefined,
      )
    } catch (error) {
      writeLog('warn', 'composables/equipment/delete-equipment', '[Equipment] not deleted:', error)
      const status = statusOf(error)
      if (status === 403) return () => toast(translate(texts.noPermission))
      if (status !== 409) return () => tell(say(error, texts.failed))
      const blocked = texts.blocked(referencesOf(error))
      return () => confirm({ title: translate('equipment.delete.blockedTitle'), ...blocked, cancel: false })
    }
    return () => {
      toast(texts.done, { icon: 'success' })
      return done(equipment)
    }
  }

  return {
    allowed: () => can('equipment:delete'),
    deleting: busy,
    remove: whenFree(async (equipment: Equipment | null) => {
      if (!equipment?.equipment_id) {
        toast(translate('equipment.invalidEquipmentId'))
        return
      }
      // Another equipment may be shown by the time the question is answered.
      const asked = { ...equipment }
      const texts = textsOf(asked)
      if (!requirePermission('equipment:delete', texts.noPermission)) return
      const { title, about, message, ok } = texts
      let removing: Promise<(() => unknown) | undefined> | undefined
      await confirm({
        title,
        about,
        message,
        ok,
        danger: true,
        busyText: translate('common.submitting'),
        async run() {
          removing = run(() => remove(asked, texts))
          await removing
          return true
        },
      })
      const follow = await removing
      await follow?.()
    }),
  }
}

/** The references stand in the body's `detail`, in some replies in the body itself. */
function referencesOf(error: unknown): EquipmentReference[] {
  type Body = { references?: unknown; detail?: { references?: unknown } } | null | undefined
  const body = (error as { detail?: Body }).detail
  const references = body?.detail?.references ?? body?.references
  return Array.isArray(references) ? references : []
}
