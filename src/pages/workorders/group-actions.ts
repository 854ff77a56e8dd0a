/** What the card of a group can do with it. Each action has its module, and a panel that the screen draws. */
import { shallowRef } from 'vue'
import { openBatchInspection } from '@/composables/writing/batch'
import { resolveRecordId } from '@/composables/approvals/approvals'
import { useBusy, useBusyRows } from '@/composables/screen/busy'
import { useSop } from '@/composables/documents/sop'
import { patience } from '@/platform/patience'
import { push } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { childrenOf } from '@/records/orders'
import type { HierarchyGroup } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { within } from '@/utils/within'
import { useGroupClose, useGroupStart } from './group-close'
import { useGroupCosts } from './group-costs'
import { useGroupRating, type Replace } from './group-rating'

/**
 * Gathers what a group card can start into one object. The parts for starting, closing and rating
 * take the caller's replace and hand a changed copy of the group back through it, while the costs
 * part works without it. Inspection and materials look at childrenOf first and answer an empty
 * group with a toast. One busy flag covers inspections of all groups, whereas approval lookups are
 * tracked by group id.
 */
export function useGroupActions(replace: Replace) {
  const sop = useSop()
  const running = useBusy()
  const looking = useBusyRows()
  const materialGroup = shallowRef<HierarchyGroup | null>(null)

  return {
    sop,
    starting: useGroupStart(replace),
    closing: useGroupClose(replace),
    rating: useGroupRating(replace),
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
    // An empty group leaves materialGroup as it was, so a panel bound to it never gets a group
    // without orders from here.
    openMaterial(group: HierarchyGroup): void {
      if (childrenOf(group).length) materialGroup.value = group
      else toast(translate('tasks.noAvailableWO'))
    },

    isLookingFor: (group: HierarchyGroup) => looking.isBusy(group.hierarchy_group_id),
    /** `isWanted`: whoever has gone on meanwhile isn't called back. */
    viewApproval: (group: HierarchyGroup, isWanted: () => boolean) =>
      looking.run(group.hierarchy_group_id, async () => {
        // The push is awaited inside the same try, so a page that fails to open is logged and
        // reported like a failed lookup. No id is an answer and not an error: it has its own toast
        // and writes no log.
        try {
          const id = await within(patience, resolveRecordId(group, { own: false, retry: false }))
          if (!isWanted()) return
          if (id) await push('approval-detail', { id })
          else toast(translate('tasks.approvalNotFound'))
        } catch (error) {
          if (!isWanted()) return
          writeLog('warn', 'pages/workorders', '[GroupApproval]', error)
          toast(translate('tasks.approvalQueryFailed'))
        }
      }),
  }
}

export type GroupActions = ReturnType<typeof useGroupActions>
