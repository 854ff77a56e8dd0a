/** The equipment that another screen wants to be shown here. */
import { useLatest } from '@/composables/reading/latest'
import { toast } from '@/platform/toast'
import { findEquipmentCalled } from '@/records/find-equipment'
import type { Equipment } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { EquipmentView } from './view'

export interface TargetOptions {
  /** The view's first load, whether it succeeds or not. */
  loaded: Promise<unknown>
  view(): EquipmentView | null
  open(record: Equipment): unknown
}

/** Looked for beside the list, and once only: later searches would bring it up again. */
export async function showTarget(word: string, { loaded, view, open }: TargetOptions): Promise<void> {
  if (!word) return
  const isCurrent = useLatest().start()
  try {
    const found = await findEquipmentCalled(word)
    if (view()?.focus) await loaded
    if (!isCurrent()) return
    if (!found) toast(translate('equipment.notFound', { name: word }))
    else if (!view()?.focus?.(found)) open(found)
  } catch (error) {
    writeLog('warn', 'pages/equipment', '[Equipment] 打开路由设备目标失败:', error)
    if (isCurrent()) toast(translate('common.loadFailed'))
  }
}
