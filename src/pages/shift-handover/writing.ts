/** Writes a new handover, or changes a draft. */
import { useOptions } from '@/composables/reading/options'
import { useBusyRows } from '@/composables/screen/busy'
import { useRecordForm } from '@/composables/writing/record-form'
import { toast } from '@/platform/messages/toast'
import {
  createShiftHandover,
  getDepartmentTree,
  getShiftHandover,
  getShiftHandovers,
  getUserOptions,
  updateShiftHandover,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { isGone } from '@/utils/server/failure'
import { parseYmd, ymd } from '@/utils/text/format'
import { flattenTree } from '@/utils/text/options'
import { commonItem, handoverShift } from '@/vocabulary/workforce'
import { bodyOf, formOf, type HandoverBody, type HandoverForm } from './form'
import { t, type ShiftHandover } from './handovers'

/**
 * An account without a user_id gets '' as its value instead of the word "undefined", and one
 * without a name shows its username twice.
 */
const readLeaders = async () =>
  (await getUserOptions()).map(({ user_id, name, username }) => ({
    value: String(user_id ?? ''),
    label: `${name || username} (${username})`,
  }))
const readDepartments = async () =>
  flattenTree(await getDepartmentTree(), {
    id: ['department_id', 'value', 'id'],
    name: ['name', 'title'],
    children: 'children',
  })

/** Those of the same shift: what the list is narrowed down to may hide it. A server may leave out the last day. */
async function newest({ handover_date: start_date, shift_type }: HandoverBody): Promise<ShiftHandover[]> {
  // The end is the day after the handover. setDate rolls over by itself, so the last day of a
  // month leads to the first of the next. A date that can't be parsed leaves the end without a
  // day.
  const next = parseYmd(start_date)
  next?.setDate(next.getDate() + 1)
  const shift = { start_date, end_date: next && ymd(next), shift_type }
  return (await getShiftHandovers({ page: 1, page_size: 50, ...shift })).rows
}

/** `refused`: what the list offers can't be changed any more. */
export function useWriting(refused: () => unknown) {
  const leaders = useOptions(readLeaders)
  const departments = useOptions(readDepartments)
  const opening = useBusyRows()

  const writing = useRecordForm<HandoverForm, ShiftHandover, HandoverBody>({
    draft: 'handover',
    empty: formOf,
    bodyOf,
    // The stored handover takes the same way through formOf and bodyOf as the user's input, so it
    // has exactly the shape that the form would send.
    said: (handover) => bodyOf(formOf(handover)),
    labels: () => ({
      handover_date: t('handoverDate'),
      shift_type: t('shiftType'),
      leader_id: t('leader'),
      department_id: t('department'),
      main_content: { name: t('mainContent'), isText: true },
      abnormal_description: { name: t('abnormalDescription'), isText: true },
      pending_items: {
        name: t('pendingItems'),
        lines: {
          // Pending items have no id here: one is recognised by what it is about, and its assignee
          // and status are compared as its content.
          key: ({ item }) => item,
          name: ({ item }) => commonItem.tag(item).text,
          written: ['item', 'assignee', 'status'],
        },
      },
    }),
    name: ({ handover_date, shift_type }) => `${handover_date} ${handoverShift.tag(shift_type).text}`,
    problem: () => '',
    server: {
      newest,
      idOf: ({ handover_id }) => handover_id,
      read: getShiftHandover,
      // A reply without an id, or no reply body at all, gives '' instead of undefined.
      create: async (body) => (await createShiftHandover(body))?.handover_id ?? '',
      update: updateShiftHandover,
    },
    isClosed: ({ status }) => status === 'submitted',
    failure: () => [translate('common.saveFailed')],
    saved: ({ isNew }) => toast(t(isNew ? 'createSuccess' : 'updateSuccess'), { icon: 'success' }),
  })

  // Without a handover a new one is begun. The leaders are fetched alongside and nobody waits for
  // them; if the form refuses to open, the departments are not asked for.
  async function begin(handover?: ShiftHandover): Promise<void> {
    void leaders.ensure()
    if (!writing.open(handover?.handover_id, formOf(handover), handover)) return
    // Awaited, since the check below needs the list. The form is read only afterwards, so a
    // department picked in the meantime is the one that is checked.
    const offered = await departments.ensure()
    const { department_id } = writing.form.value
    // Who works for several tenants has a department in one of them.
    const isForeign = offered.length > 0 && !offered.some(({ value }) => value === department_id)
    // Clears the department only in a new handover. An existing one keeps its own even if it isn't
    // offered, and an empty list proves nothing, so it clears nothing either.
    if (!handover && isForeign) writing.fillIn({ department_id: '' })
  }

  return {
    ...writing,
    leaders,
    departments,
    // Busy is told per handover, so reading one row doesn't mark the others.
    isOpening: (handover: ShiftHandover) => opening.isBusy(handover.handover_id),
    // Wrapped so that an argument from the caller, such as a click event, is not taken for a
    // handover to edit.
    create: () => begin(),
    /** As it is now: a colleague may have changed it since the list was read. */
    edit: (handover: ShiftHandover, begins?: () => unknown) =>
      opening.run(handover.handover_id, async () => {
        try {
          const now = await getShiftHandover(handover.handover_id)
          // Its user has begun another one meanwhile.
          if (writing.isOpen.value && !writing.busy.value) return
          // Called once the handover has been read but before its status is looked at, so it also
          // runs for one that turns out to be submitted.
          begins?.()
          // The status just read decides, not the one in the list. begin is not awaited: the run
          // ends without waiting for the departments.
          if (now.status === 'draft') return void begin(now)
          toast(t('statusSubmitted'))
          void refused()
        } catch (error) {
          writeLog('error', 'pages/shift-handover', '[Handover] not read:', error)
          toast(translate('common.loadFailed'))
          // Only a handover that is gone makes the list outdated. After any other failure refused
          // is not called, and the user can try again.
          if (isGone(error)) void refused()
        }
      }),
  }
}
export type Writing = ReturnType<typeof useWriting>
