/** Completing an equipment with the components of its template: the plan, what the user makes of it, and making them. */
import { computed, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import {
  referenceLabel,
  useEquipmentDeletion,
  type DeletionTexts,
} from '@/composables/equipment/delete-equipment'
import { untilOnTop } from '@/composables/screen/leave'
import { useLoad, type Load } from '@/composables/reading/load'
import { useReload } from '@/composables/reading/reload'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { askToDiscard } from '@/composables/asking/unsaved'
import type { Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { equipmentTitle } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { readViewMode, returnToEquipment } from '@/utils/navigation/equipment-screen'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import {
  buildDiff,
  firstIncomplete,
  generationBody,
  isNew,
  refillMissing,
  type Family,
  type GenerateDiffRow,
  type GenerateMode,
} from './plan'
import { readBasis, readComponents, readFamily, useModels, type Basis } from './sources'

/** Longer ones would be gone before they are read. */
const longestToast = 12

/**
 * A toast isn't waited for, while a dialog holds the caller until it is closed. A message of 12
 * characters is still a toast, one of 13 a dialog.
 */
async function tell(message: string, title: string): Promise<void> {
  if (message.length > longestToast) await confirm({ title, message, ok: t('common.confirm'), cancel: false })
  else toast(message, { duration: 2000 })
}

/**
 * noPermission is passed as a key, the other texts already translated.
 */
const deletionTexts = (equipment: Equipment): DeletionTexts => ({
  noPermission: 'equipmentForm.generateNoDeletePermission',
  title: t('equipmentForm.generateDeleteConfirmTitle'),
  about: equipmentTitle(equipment),
  message: t('equipmentForm.generateDeleteConfirmContent'),
  ok: t('common.confirm'),
  done: t('equipmentForm.generateDeleteSuccess'),
  failed: t('equipmentForm.generateDeleteFailed'),
  blocked(references) {
    const lines = references.map(({ type, count }) =>
      t('equipment.delete.refItemLine', { label: referenceLabel(type), count: count ?? 0 }),
    )
    // With an empty list of references the join gives an empty string, and one general line takes
    // its place.
    const reasons = lines.join('\n') || `• ${t('equipment.delete.hasRefsGeneric')}`
    return {
      message: [t('equipment.delete.blockedIntro'), reasons, t('equipment.delete.blockedFooterHint')].join(
        '\n\n',
      ),
      ok: t('common.gotIt'),
    }
  },
})

/**
 * The source holds what the server told, and rows the plan that build makes of it. For the same
 * basis, isChanged and isSent each keep a later read from replacing the rows; build clears both.
 * The draft adds what the user did earlier, provided the plan underneath is still the same.
 */
export function useCompletion(page: Page<'equipment-generate'>) {
  const id = page.query.equipment_id || page.query.id || ''
  const returnTo = readViewMode(page.query.return_view_mode)

  const mode = ref<GenerateMode>('create_missing')
  const rows = ref<GenerateDiffRow[]>([])
  /** The user has worked on the plan. */
  const isChanged = ref(false)
  /** The server may have made these: numbered anew, they would be made twice. */
  let isSent = false
  const models = useModels()

  // What hardly ever changes is read once.
  const source: Load<{ basis: Basis; family: Family | null }> = useLoad(async () => {
    // The earlier object itself is handed on, not a copy: read compares it by identity to tell
    // whether the plan belongs to the same equipment.
    const basis = source.value.value?.basis ?? (await readBasis(id))
    // A null family stands for an equipment without a template; read then leaves the screen.
    return { basis, family: basis.root.structure_template_id ? await readFamily(basis.root) : null }
  })
  const basis = computed(() => source.value.value?.basis)

  /** A choice of one is none. */
  function typeOf(kind: string): string {
    // One candidate gives its value, none or several give an empty string. With A and B both of
    // kind K the user has to choose.
    const [only, ...others] = basis.value?.typeCandidates(kind) ?? []
    return only && !others.length ? only.value : ''
  }

  /** Fills in the only model of the row's type, unless the user has gone on by then. */
  async function fillModel(row: GenerateDiffRow): Promise<void> {
    const type = row.edit_type
    if (!type) return
    const [only, ...others] = (await models(type).read(Infinity)) ?? []
    // Checked after the wait: if the row went from A to B meanwhile, the answer for A is dropped,
    // and a model chosen by then stays.
    if (only && !others.length && row.edit_type === type && !row.edit_model) row.edit_model = only.value
  }

  // Both build and the draft's check go through here, so that their plans can be compared as JSON.
  const planOf = (family: Family, wanted: GenerateMode) => buildDiff(family, wanted, typeOf)
  /** The plan as it was before its user worked on it. */
  let untouched = ''
  const draft = useDraft({
    type: 'components',
    read: () => ({ mode: mode.value, rows: rows.value, untouched }),
    show(kept) {
      // The comparison uses the kept mode, not the current one, because the mode shapes the plan.
      // If the kept plan began with a new EQ1-K-01 and that component exists by now, the texts
      // differ and the fresh plan stays.
      const family = source.value.value?.family
      // Once components were made or deleted, its numbers are those of others.
      if (!family || JSON.stringify(planOf(family, kept.mode)) !== kept.untouched) return
      mode.value = kept.mode
      rows.value = kept.rows
      // The kept text has to come along with the rows, as the next saving of the draft writes it
      // again.
      untouched = kept.untouched
      isChanged.value = true
    },
    isStarted: () => isChanged.value,
  })

  function build(): void {
    const family = source.value.value?.family
    if (!family) return
    rows.value = planOf(family, mode.value)
    // Taken before any model is filled in. Models arrive later and change the rows, and a text
    // taken then would never match a plan fresh from planOf.
    untouched = JSON.stringify(rows.value)
    isChanged.value = isSent = false
    // The rows are taken from the ref again, so that fillModel holds the reactive ones and its
    // late writes reach the screen.
    for (const row of rows.value) if (isNew(row)) void fillModel(row)
  }

  const back = () => returnToEquipment(returnTo, basis.value?.root.equipment_id ?? id)
  // Leaving for good drops the draft, unlike back, which keeps it.
  const leave = () => {
    void draft.drop()
    return back()
  }

  // The basis for which rows was last planned; undefined until the first read succeeds, so that
  // one always builds.
  let planned: Basis | undefined
  async function read(how: 'load' | 'renew'): Promise<void> {
    const found = await source[how]()
    // Without an answer the rows, the draft and planned stay as they are.
    if (!found) return
    if (found.family) {
      // The plan of another tenant's equipment isn't one of this.
      const isOther = planned !== found.basis
      if (isOther || !(isChanged.value || isSent)) build()
      // Comes after build, because show puts the kept rows over the fresh plan. The other way
      // round, build would overwrite them and clear isChanged.
      if (isOther) void draft.open(id)
      planned = found.basis
      return
    }
    // The answer may come while another screen lies on top; toast and redirect wait until this one
    // is seen again.
    await untilOnTop(page)
    toast(t('equipmentForm.generateNoTemplate'))
    await leave()
  }
  const load = () => read('load')

  const deletion = useEquipmentDeletion({
    texts: deletionTexts,
    tell: (message) => tell(message, t('equipmentForm.generateDeleteFailed')),
    done({ equipment_id }) {
      const { family } = source.value.value ?? {}
      // The screen may have been planned anew during the deletion, so the row is looked up by its
      // code.
      const row = rows.value.find(({ code }) => code === equipment_id)
      if (!family || !row) return
      const children = family.children.filter((child) => child.equipment_id !== equipment_id)
      // The component is taken out of the source too, or the next build from it would bring the
      // deleted row back.
      source.set({ basis: basis.value!, family: { ...family, children } })
      const left = rows.value.filter((one) => one !== row)
      // Only create_missing fills the gap with a new row: a plan of 05 existing and 06 new becomes
      // 06 and 07. In the other mode the row just goes.
      rows.value = mode.value === 'create_missing' ? refillMissing(left, row, family, typeOf) : left
    },
  })

  const generation = useBusy()
  const write = useSureWrite<{ created?: number; skipped?: number }>()

  // Answers whether the components were made. Failures are told to the user here and come back as
  // false, not as an exception.
  async function send(): Promise<boolean> {
    const { equipment_id } = basis.value!.root
    const body = generationBody(rows.value, mode.value)
    const codes = body.only_codes
    const say = failureWords()
    // Set before the request goes out, since a read that ends while it is under way must not
    // number the rows anew.
    isSent = true
    try {
      const { created, skipped } = await write(
        JSON.stringify(body),
        () =>
          apiRequest(path`/api/v1/equipment/${equipment_id}/generate-components`, {
            method: 'POST',
            data: body,
          }),
        async () => {
          // Settles a request whose answer was lost. If 01 and 02 were sent and both exist now, it
          // counts as done with two created; if one is absent, undefined leaves the failure
          // standing.
          const existing = new Set((await readComponents(equipment_id)).map((one) => one.equipment_id))
          return codes.every((code) => existing.has(code)) ? { created: codes.length } : undefined
        },
      )
      // Nothing is left to keep as a draft. isSent stays set, so a read during the pause before
      // leaving doesn't rebuild the plan.
      isChanged.value = false
      void draft.drop()
      const numbers = { created: Number(created) || 0, skipped: Number(skipped) || 0 }
      toast(t('equipmentForm.generateSuccess', numbers), { duration: 2000 })
      return true
    } catch (error) {
      // After a refusal a later read may plan anew. With any other failure the mark stays until
      // the next build, because the components may exist all the same.
      if (isRefusal(statusOf(error))) isSent = false
      writeLog('warn', 'pages/equipment-generate', '[Equipment] components not generated:', error)
      const title = t('equipmentForm.generateFailed')
      // No dialog comes over the screen to which its user has gone on.
      if (page.isTop()) void tell(say(error, title), title)
      else toast(say(error, title), { duration: 3000 })
      return false
    }
  }

  const created = computed(() => rows.value.filter(isNew))
  /** The only model may still be filled in. */
  const isFilling = computed(() =>
    created.value.some((row) => row.edit_type && !row.edit_model && models(row.edit_type).loading.value),
  )

  /** Answers the number of the component that can't be made yet. */
  async function generate(): Promise<number | void> {
    // Incomplete rows stop everything before a request is sent, so isSent isn't touched.
    const gap = firstIncomplete(rows.value)
    if (gap) {
      const { n, name, lacks } = gap
      const field = t(lacks === 'type' ? 'equipmentForm.generateType' : 'equipmentForm.generateModel')
      toast(t('equipmentForm.generateRequiredFieldRow', { n, name, field }))
      return n
    }
    const isDone = await generation.run(send, { hold: Boolean })
    if (!isDone) return
    // Time to read how many were made.
    await new Promise((resolve) => setTimeout(resolve, 800))
    // The user may have opened another screen during the pause, and leaving now would pull them
    // out of it.
    await untilOnTop(page)
    await leave()
  }

  useReload({ load, renew: () => read('renew'), failed: source.failed })

  return {
    id,
    mode,
    rows,
    basis,
    models,
    created,
    isChanged,
    loading: source.loading,
    error: source.error,
    failed: computed(() => source.failed.value && !source.value.value && !source.loading.value),
    load,
    leave,
    /** The plan stays on the phone. */
    back,
    async changeGenerateMode(next: GenerateMode) {
      // Neither a deletion nor a generation under way may have its rows exchanged beneath it.
      if (next === mode.value || deletion.deleting.value || generation.busy.value) return
      if (isChanged.value && !(await askToDiscard())) return
      // Cleared here as well, because build returns early when there is no family yet.
      isChanged.value = false
      mode.value = next
      // At once from what is known, and afresh when others have made components meanwhile.
      build()
      // As build has cleared both marks, this answer replaces the plan again, unless the user has
      // begun to work on it or sent it by then.
      void read('renew')
    },
    selectRowType(row: GenerateDiffRow, type: string) {
      isChanged.value = true
      row.edit_type = type
      // The old model belongs to the former type. It also has to be empty for fillModel to put in
      // the only one of the new type.
      row.edit_model = ''
      void fillModel(row)
    },
    moveRow(index: number, by: 1 | -1) {
      const moved = rows.value.splice(index, 1)
      // The target counts in the list without the moved row: index 0 moved by 1 in [a, b, c] gives
      // [b, a, c].
      rows.value.splice(index + by, 0, ...moved)
      isChanged.value = true
    },
    removeRow(row: GenerateDiffRow) {
      // Unlike a deletion on the server, this doesn't refill the plan: the component is simply not
      // made this time.
      rows.value = rows.value.filter((one) => one !== row)
      isChanged.value = true
    },
    mayDelete: deletion.allowed(),
    deleting: deletion.deleting,
    // The row stays in the plan until the deletion has succeeded; its code serves as the equipment
    // id by which done finds it again.
    deleteExisting: (row: GenerateDiffRow) => deletion.remove({ equipment_id: row.code, name: row.name }),
    generating: generation.busy,
    canGenerate: computed(
      () => Boolean(basis.value) && created.value.length > 0 && !isFilling.value && !deletion.deleting.value,
    ),
    generate,
  }
}

export type Completion = ReturnType<typeof useCompletion>
