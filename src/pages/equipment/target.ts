/** The equipment that another screen wants to be shown here. */
import { useLatest } from '@/composables/reading/latest'
import { toast } from '@/platform/messages/toast'
import { findEquipmentCalled } from '@/records/find-equipment'
import type { Equipment } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { EquipmentView } from './view'

interface TargetOptions {
  /** The view's first load, whether it succeeds or not. */
  loaded: Promise<unknown>
  view(): EquipmentView | null
  open(record: Equipment): unknown
  /** Opens the popup at once: late, it would cover the list that somebody has begun to use. */
  seek(find: () => Promise<Equipment | null>, none: string): unknown
}

/** Looked for beside the list, and once only: later searches would bring it up again. */
export async function showTarget(word: string, { loaded, view, open, seek }: TargetOptions): Promise<void> {
  if (!word) return
  const none = translate('equipment.notFound', { name: word })
  if (!view()?.focus) return void seek(() => findEquipmentCalled(word), none)
  const isCurrent = useLatest().start()
  try {
    const found = await findEquipmentCalled(word)
    await loaded
    if (!isCurrent()) return
    if (!found) toast(none)
    else if (!view()?.focus?.(found)) open(found)
  } catch (error) {
    writeLog('warn', 'pages/equipment', '[Equipment] 打开路由设备目标失败:', error)
    if (isCurrent()) toast(translate('common.loadFailed'))
  }
}
