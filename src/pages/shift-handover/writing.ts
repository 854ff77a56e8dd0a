/** Writes a new handover, or changes a draft, and saves it once. */
import { computed, ref } from 'vue'
import { useOptions } from '@/composables/reading/options'
import { useBusyRows } from '@/composables/screen/busy'
import { useDraft } from '@/composables/writing/drafts'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { toast } from '@/platform/toast'
import type { User } from '@/types'
import { apiRequest, getDepartmentTree, getUserOptions } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { findArrived } from '@/utils/offline/arrival'
import { path } from '@/utils/server/address'
import { failureText } from '@/utils/server/failure'
import { readList, type Row } from '@/utils/server/replies'
import { flattenTree } from '@/utils/text/options'
import { bodyOf, formOf, isSaved, withChanges } from './form'
import { address, findHandovers, readHandover, t, type ShiftHandover } from './handovers'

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

export function useWriting(saved: () => unknown) {
  const isOpen = ref(false)
  /** '' for a new one. */
  const id = ref('')
  const form = ref(formOf())
  /** The form as it was opened. */
  const begun = ref(formOf())
  const isChanged = computed(() => JSON.stringify(form.value) !== JSON.stringify(begun.value))
  const leaders = useOptions(readLeaders)
  const departments = useOptions(readDepartments)

  const tried: Tried = { unsure: {} }
  const write = useSureWrite<true>(tried)
  const draft = useDraft({
    type: 'handover',
    read: () => ({ form: form.value, begun: begun.value, tried }),
    show(kept) {
      // What its user hasn't touched may have been changed by a colleague since.
      form.value = id.value ? withChanges(form.value, kept) : kept.form
      Object.assign(tried, kept.tried)
    },
    isStarted: () => isOpen.value && isChanged.value,
  })
  const opening = useBusyRows()
  const saving = useBusyRows()

  function begin(handover?: ShiftHandover): void {
    form.value = formOf(handover)
    id.value = handover?.handover_id ?? ''
    begun.value = formOf(handover)
    isOpen.value = true
    void leaders.ensure()
    void departments.ensure()
    void draft.open(id.value || 'new')
  }

  async function send(): Promise<void> {
    const body = bodyOf(form.value)
    const editing = id.value
    const writing = write(
      JSON.stringify([editing, body]),
      async () => {
        if (editing) await apiRequest(path`/api/v1/shift-handovers/${editing}`, { method: 'PUT', data: body })
        else await apiRequest(address, { method: 'POST', data: body })
        return true
      },
      async (attempt) => {
        if (editing) return isSaved(await readHandover(editing), body) || undefined
        const { handover_date } = body
        const day = await findHandovers({ start_date: handover_date, end_date: handover_date })
        const alike = day.filter((one) => isSaved(one, body))
        return findArrived(alike, body, ['handover_date'], attempt) && true
      },
    )
    void draft.keep()
    try {
      await writing
    } catch (error) {
      writeLog('error', 'pages/shift-handover', '[Handover] not saved:', error)
      toast(failureText(error, { server: true, fallback: translate('common.saveFailed') })!)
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
    isSaving: () => saving.isBusy('form'),
    isOpening: (handover: ShiftHandover) => opening.isBusy(handover.handover_id),
    create: () => begin(),
    /** As it is now: a colleague may have changed it since the list was read. */
    edit: (handover: ShiftHandover, opened?: () => unknown) =>
      opening.run(handover.handover_id, async () => {
        try {
          const now = await readHandover(handover.handover_id)
          opened?.()
          if (now.status === 'draft') return begin(now)
          toast(t('statusSubmitted'))
          void saved()
        } catch (error) {
          writeLog('error', 'pages/shift-handover', '[Handover] not read:', error)
          toast(translate('common.loadFailed'))
        }
      }),
    /** Its user has thrown it away. */
    close(): void {
      isOpen.value = false
      void draft.drop()
    },
    save: () => saving.run('form', send),
  }
}
export type Writing = ReturnType<typeof useWriting>
