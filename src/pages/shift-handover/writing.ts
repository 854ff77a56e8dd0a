/** Writes a new handover, or changes a draft, and saves it once. */
import { computed, ref } from 'vue'
import { useOptions } from '@/composables/reading/options'
import { useBusy, useBusyRows } from '@/composables/screen/busy'
import { merging } from '@/composables/writing/changes'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import type { User } from '@/types'
import { getDepartmentTree, getShiftHandover, getUserOptions } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { isGone, statusOf } from '@/utils/server/failure'
import { readList, type Row } from '@/utils/server/replies'
import { flattenTree } from '@/utils/text/options'
import { soon } from '@/utils/within'
import { bodyOf, formOf, withChanges, type HandoverForm } from './form'
import { t, type ShiftHandover } from './handovers'
import { useSaving, type TriedHandover } from './saving'

const readLeaders = async () =>
  readList<User>(await getUserOptions()).map(({ user_id, name, username }) => ({
    value: String(user_id ?? ''),
    label: `${name || username} (${username})`,
  }))
const readDepartments = async () =>
  flattenTree(readList<Row>(await getDepartmentTree(), ['items', 'data', 'children']), {
    id: ['department_id', 'value', 'id'],
    name: ['name', 'title'],
    children: 'children',
  })

const type = 'handover'

export function useWriting(saved: () => unknown) {
  const isOpen = ref(false)
  /** '' for a new one. */
  const id = ref('')
  const form = ref(formOf())
  /** The form as it was opened. */
  const begun = ref(formOf())
  /** As it was first opened, and as it was sent from here: see `merging`. */
  let known: HandoverForm[] = []
  const isChanged = computed(() => JSON.stringify(form.value) !== JSON.stringify(begun.value))
  const leaders = useOptions(readLeaders)
  const departments = useOptions(readDepartments)

  const tried = newTried<TriedHandover>()
  const saving = useSaving(tried)
  const draft = useDraft({
    type,
    tried,
    read: () => ({ form: form.value, begun: begun.value, known }),
    show(kept) {
      // What its user hasn't touched may have been changed by a colleague since.
      form.value = id.value ? withChanges(form.value, kept) : kept.form
      known = kept.known ?? known
    },
    isStarted: () => isOpen.value && isChanged.value,
  })
  const opening = useBusyRows()
  const { busy, run } = useBusy()

  function begin(handover?: ShiftHandover): void {
    if (busy.value) return toast(translate('common.submitting'))
    form.value = formOf(handover)
    id.value = handover?.handover_id ?? ''
    begun.value = formOf(handover)
    known = [formOf(handover)]
    Object.assign(tried, { unsure: {}, created: undefined })
    isOpen.value = true
    void leaders.ensure()
    void departments.ensure().then(leaveForeignDepartment)
    void draft.open(id.value || 'new')
  }

  /** Who works for several tenants has a department in one of them. */
  function leaveForeignDepartment(offered: { value: string }[]): void {
    const { department_id } = begun.value
    if (id.value || !offered.length || offered.some(({ value }) => value === department_id)) return
    if (form.value.department_id === department_id) form.value.department_id = ''
    begun.value.department_id = ''
  }

  /** What a colleague has changed in the same draft meanwhile stays. Null when it isn't to be sent. */
  async function changedIn(editing: string): Promise<HandoverForm | null> {
    const own = { form: form.value, begun: begun.value }
    const now = await soon(getShiftHandover(editing))
    if (!now) return own.form
    const { fields, mayReplace } = merging()
    fields(formOf(now), own.form, known, {
      handover_date: t('handoverDate'),
      shift_type: t('shiftType'),
      leader_id: t('leader'),
      department_id: t('department'),
      main_content: t('mainContent'),
      abnormal_description: t('abnormalDescription'),
    })
    return (await mayReplace()) ? withChanges(formOf(now), own) : null
  }

  async function send(): Promise<void> {
    const editing = id.value
    const say = failureWords()
    try {
      if (editing) {
        const merged = await changedIn(editing)
        if (!merged) return
        known = [...known, JSON.parse(JSON.stringify(form.value)) as HandoverForm]
        void draft.keep()
        await saving.update(editing, bodyOf(merged))
      } else await saving.create(bodyOf(form.value))
    } catch (error) {
      writeLog('error', 'pages/shift-handover', '[Handover] not saved:', error)
      // Mostly it names a field, and these reach down to the buttons.
      toast(say(error, translate('common.saveFailed')), { position: 'top' })
      // A colleague has deleted it: what was entered can still be saved as a new one.
      if (editing && statusOf(error) === 404) {
        id.value = ''
        void saved()
      }
      return
    }
    toast(t(editing ? 'updateSuccess' : 'createSuccess'), { icon: 'success' })
    void draft.drop()
    isOpen.value = false
    void saved()
  }

  return {
    isOpen,
    id,
    form,
    isChanged,
    leaders,
    departments,
    busy,
    isOpening: (handover: ShiftHandover) => opening.isBusy(handover.handover_id),
    create: () => begin(),
    /** As it is now: a colleague may have changed it since the list was read. */
    edit: (handover: ShiftHandover, opened?: () => unknown) =>
      opening.run(handover.handover_id, async () => {
        try {
          const now = await getShiftHandover(handover.handover_id)
          // Its user has begun another one meanwhile.
          if (isOpen.value && !busy.value) return
          opened?.()
          if (now.status === 'draft') return begin(now)
          toast(t('statusSubmitted'))
          void saved()
        } catch (error) {
          writeLog('error', 'pages/shift-handover', '[Handover] not read:', error)
          toast(translate('common.loadFailed'))
          if (isGone(error)) void saved()
        }
      }),
    /** Whether its user has changed it, and the server never got that. */
    isChangedHere: async (handover: ShiftHandover): Promise<boolean> =>
      (await OfflineStorage.getDraft(`${type}_${handover.handover_id}`).catch(() => null)) !== null,
    /** Its user has thrown it away. */
    close(): void {
      isOpen.value = false
      void draft.drop()
    },
    save: () => run(() => draft.send(send, !id.value)),
  }
}
export type Writing = ReturnType<typeof useWriting>
