/** What the card of a group can do with it. Each action has its module, and a panel that the screen draws. */
import { shallowRef } from 'vue'
import { openBatchInspection } from '@/composables/writing/batch'
import { openApproval } from '@/composables/approvals/approvals'
import { useBusy } from '@/composables/screen/busy'
import { useSop } from '@/composables/documents/sop'
import { toast } from '@/platform/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { useGroupClose, useGroupStart } from './group-close'
import { useGroupCosts } from './group-costs'
import { useGroupRating, type RatingOptions } from './group-rating'

export type GroupActionOptions = RatingOptions

export function useGroupActions({ changed, replace }: GroupActionOptions) {
  const sop = useSop()
  const running = useBusy()
  const materialGroup = shallowRef<HierarchyGroup | null>(null)

  return {
    changed,
    sop,
    start: useGroupStart(changed),
    closing: useGroupClose(changed),
    rating: useGroupRating({ changed, replace }),
    costs: useGroupCosts(),

    inspect: (group: HierarchyGroup) =>
      running.run(async () => {
        const orders = childrenOf(group)
        if (!orders.length) {
          toast(translate('tasks.noAvailableWO'))
          return
        }
        await openBatchInspection({
          groupId: group.hierarchy_group_id,
          groupName: group.hierarchy_plan_name ?? '',
          orders,
          from: 'workorders',
        })
      }),
    viewSop: (group: HierarchyGroup) => sop.openGroup(childrenOf(group), group.hierarchy_group_id),

    materialGroup,
    openMaterial(group: HierarchyGroup): void {
      if (childrenOf(group).length) materialGroup.value = group
      else toast(translate('tasks.noAvailableWO'))
    },

    viewApproval: (group: HierarchyGroup) =>
      running.run(async () => {
        try {
          const isFound = await openApproval(group, { own: false, retry: false })
          if (!isFound) toast(translate('tasks.approvalNotFound'))
        } catch (error) {
          writeLog('warn', 'pages/workorders', '[GroupApproval]', error)
          toast(translate('tasks.approvalQueryFailed'))
        }
      }),
  }
}

export type GroupActions = ReturnType<typeof useGroupActions>
