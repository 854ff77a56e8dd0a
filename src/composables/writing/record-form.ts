/** The form of a record, from its opening until the server has it. An editor only describes its record. */
import { computed, ref, type Ref } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useBusy } from '@/composables/screen/busy'
import { toast } from '@/platform/messages/toast'
import type { Owner } from '@/types'
import { tellChanged } from '@/utils/changes'
import { labelled, translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { orNull, statusOf } from '@/utils/server/failure'
import { inFormWords } from '@/utils/server/request-error'
import { currentOwner } from '@/utils/session/owner'
import { showSizedToast } from '@/utils/text/sized-toast'
import { soon } from '@/utils/within'
import { changesIn, merging } from './merging'
import { useDraft } from './drafts'
import { failureWords } from './failure-words'
import { isSameRecord, mergeRecord, namesIn, type Labels } from './record-labels'
import { orUnknown, sendNew, type Made, type TriedRecord } from './record-sending'
import { newTried, useSureWrite } from './sure-write'

export interface Saved<B> {
  /** '' when the server didn't tell it. */
  id: string
  /** As the server has it, with what colleagues have changed meanwhile. */
  body: B
  isNew: boolean
  /** An earlier try has arrived after all, and the server can't change it: what was entered since isn't there. */
  isFormer: boolean
}

interface RecordForm<F, R, B> {
  /** Names its drafts. */
  draft: string
  empty(): F
  /** What is sent of it. */
  bodyOf(form: F): B
  /** The same of a record that the server has. What it doesn't tell is left out. */
  said(record: R): Partial<B>
  labels(): Labels<B>
  /** What people call the record: a question may come when they have left its form. */
  name(form: F): string
  /** What has to be there before it is sent: photos, a price. Answers what is missing. */
  ready?(form: F): Promise<string | void>
  /** What keeps it from being sent, '' when nothing does. */
  problem(form: F): string
  server: {
    /** The newest records as the server lists them, among them the one that `body` makes. */
    newest(body: B): Promise<readonly R[]>
    idOf(listed: R): string
    /** Nothing is sent while they can't be read: they also tell what colleagues have done. */
    needsNewest?: boolean
    /** No two records say the same. */
    isUnique?: boolean
    read(id: string): Promise<R | null>
    /** Answers its id, '' when the server doesn't tell it. */
    create(body: B): Promise<string>
    /** Answers its id when that is another one by now. Without it, the server can't change such a record. */
    update?(id: string, body: B, now: R | undefined): Promise<string | void>
  }
  /** An earlier try has arrived, and nobody can change it: whether what was entered since makes another one. */
  makesAnother?(id: string): Promise<boolean>
  /** Handed in: nobody can change it any more. */
  isClosed?(record: R): boolean
  /** Handed in, and there can't be another one of it either: leads away, and answers true. What was entered stays. */
  leaveClosed?(body: B): boolean
  /** What a failure is called, with texts of its own for some statuses. */
  failure(isNew: boolean): readonly [what: string, status?: Record<number, string>]
  /** The server has it. Answers true when the screen is about to leave: until then nothing is sent again. */
  saved(saved: Saved<B>): unknown
}

interface TriedForm<B> extends TriedRecord<B> {
  /** What the form held when it was sent last, as text. */
  held?: string
}

/** As it is now: the form goes on changing. */
const copy = <T>(value: T) => JSON.parse(JSON.stringify(value)) as T

export function useRecordForm<F extends object, R extends object, B extends object>(
  record: RecordForm<F, R, B>,
) {
  const { empty, bodyOf, said, labels, server } = record
  const form = ref(empty()) as Ref<F>
  /** As it was opened. */
  const opened = ref(empty()) as Ref<F>
  const isOpen = ref(false)
  /** '' for a new one. */
  const id = ref('')
  /** What it said when it was opened, and what was sent from here since. */
  let before: readonly Partial<B>[] = []
  const isChanged = computed(
    () => isOpen.value && JSON.stringify(form.value) !== JSON.stringify(opened.value),
  )
  const { busy, run, whenFree } = useBusy()

  const tried = newTried<TriedForm<B>>()
  /** What nobody has answered was sent from a form that its user has thrown away since. */
  let isAnother = false
  const draft = useDraft({
    type: record.draft,
    tried,
    read: () => ({ id: id.value, form: form.value, opened: opened.value, before }),
    show(stored) {
      isAnother = false
      // An earlier release may have kept it, whose form had fewer fields.
      const blank = empty()
      const whole = (one: F): F => ({ ...copy(blank), ...one })
      const kept = { ...stored, form: whole(stored.form), opened: whole(stored.opened) }
      if (!id.value || id.value !== kept.id) {
        form.value = kept.form
        opened.value = kept.opened
        id.value = kept.id
        before = kept.before
        return
      }
      // A colleague may have changed what its user hasn't touched: they go on from that.
      const touched = Object.keys(changesIn(bodyOf(kept.form), bodyOf(kept.opened))) as (keyof B)[]
      const own = (one: Partial<B>) => Object.fromEntries(touched.map((field) => [field, one[field]]))
      before = kept.before.map((one) => ({ ...before[0], ...own(one) }))
      form.value = { ...form.value, ...changesIn(kept.form, kept.opened) }
    },
    isStarted: () => isChanged.value || ('create' in tried.unsure && !isAnother),
    /** The app was closed in the middle: whoever writes the next one would write it over this. */
    async isSaved(kept) {
      const earlier = kept.tried as TriedForm<B> | undefined
      // What was entered since isn't there.
      if (!earlier || earlier.held !== JSON.stringify(kept.form)) return false
      const made = await soon(create.findMade(earlier))
      if (!made || !isSameBody(made.body, earlier.sent!.at(-1)!)) return false
      if (earlier.form === tried.form) {
        delete tried.unsure.create
        isAnother = false
      }
      toast(labelled(translate('common.savedBefore'), record.name(kept.form)), { duration: 5000 })
      return true
    },
  })

  const sure = useSureWrite<Made<B>>(tried)
  const says = (one: Partial<B>, body: B) => isSameRecord(one, body, labels())
  /** Not when only one of them fills in a field. */
  const isSameBody = (one: B, other: B) => says(one, other) && says(other, one)
  const create = sendNew(sure, tried, {
    ...server,
    says: (now: R, body: B) => says(said(now), body),
    create(body: B) {
      tried.held = JSON.stringify(form.value)
      // Also one that its user has left as it was opened.
      void draft.keep()
      return server.create(body)
    },
  })

  const ask = async (title: string, message: string, ok: string) =>
    (await confirm({
      title: translate(title),
      about: record.name(form.value),
      message: translate(message),
      ok: translate(ok),
    })) !== false

  /** Undefined when it isn't to be sent, null when its user has been told why. */
  async function write(body: B, owner: Owner, editing = id.value): Promise<Saved<B> | null | undefined> {
    if (!editing) {
      const made = await create(body, owner)
      const isFormer = !isSameBody(made.body, body)
      if (isFormer && (isAnother || (await record.makesAnother?.(made.id)))) {
        isAnother = false
        return write(body, owner, '')
      }
      if (!isFormer || !server.update) return { ...made, isNew: true, isFormer }
      // What was changed since goes into it.
      editing = id.value = made.id
      before = [made.body]
      void draft.keep()
    }
    // Nothing of a colleague's is replaced because nobody could ask for it.
    const now = (await orUnknown(server.read(editing))) ?? undefined
    if (now && record.isClosed?.(now)) {
      const isLeft = record.leaveClosed?.(body)
      if (isLeft) toast(translate('common.closedKept'), { duration: 5000 })
      else if (!(await ask('common.closedTitle', 'common.closedAsk', 'common.saveAsNew'))) return undefined
      // What lies behind the form is older than this.
      tellChanged(editing)
      if (isLeft) return null
      // Until there is a new one, it stays what it was: it may be handed back, and the server may refuse another.
      return write(body, owner, '')
    }
    const merge = merging()
    const whole = now ? mergeRecord(merge, said(now), body, before, labels()) : body
    if (!(await merge.mayReplace(record.name(form.value)))) return undefined
    const key = `update ${editing}`
    // An earlier try that is there puts nothing back later: nobody has to wait for its end.
    if (now && says(said(now), before.at(-1) as B)) delete tried.unsure[key]
    before = [...before, body]
    void draft.keep()
    const made = await sure(
      key,
      async () => ({ id: (await server.update!(editing, whole, now)) || editing, body: whole }),
      async () => {
        const saved = await server.read(editing)
        return saved && says(said(saved), whole) ? { id: editing, body: whole } : undefined
      },
      owner,
    )
    return { ...made, isNew: false, isFormer: false }
  }

  async function finish(saved: Saved<B>): Promise<boolean> {
    isOpen.value = false
    void draft.drop()
    return (await record.saved(saved)) === true
  }

  async function send(owner: Owner): Promise<boolean> {
    const say = failureWords()
    const isNew = !id.value
    try {
      const written = await write(copy(bodyOf(form.value)), owner)
      if (written === undefined) toast(translate('common.notSaved'))
      if (!written) return false
      return await finish({ ...written, isNew: isNew || written.isNew })
    } catch (error) {
      writeLog('warn', 'composables/writing/record-form', `[Form] ${record.draft}:`, error)
      // What it names may be missing, too: only the record itself can tell.
      const isMissing = id.value !== '' && statusOf(error) === 404
      const isGone = isMissing && (await soon(orNull(server.read(id.value)))) === null
      const [what, status] = record.failure(isNew)
      const told = inFormWords(error, namesIn(labels()))
      showSizedToast(say(told, what, isGone ? { ...status, 404: translate('common.goneMeanwhile') } : status))
      if (isGone) {
        // What was entered can be saved as a new one.
        tellChanged(id.value)
        id.value = ''
        before = []
      }
      return false
    }
  }

  /**
   * When an earlier try has arrived, the form ends as if that were answered now. To be called by a form that can't offer
   * once more what has gone into its record.
   */
  async function endArrived(): Promise<void> {
    const held = () => JSON.stringify(changesIn(form.value, opened.value))
    const written = held()
    const made = await soon(create.findMade())
    if (!made || !isOpen.value || busy.value || held() !== written) return
    delete tried.unsure.create
    const isFormer = !isSameBody(made.body, bodyOf(form.value))
    await run(() => finish({ ...made, isNew: true, isFormer }), { hold: Boolean })
  }

  /** Without `now` it is a new one. `place` names its draft where several records share one form. */
  async function open(editing = '', filled = empty(), now?: R, place = editing || 'new'): Promise<void> {
    form.value = filled
    opened.value = copy(filled)
    id.value = editing
    before = now ? copy([bodyOf(filled), said(now)]) : []
    isAnother = 'create' in tried.unsure
    isOpen.value = true
    await draft.open(place, editing ? undefined : run)
  }

  return {
    form,
    id,
    isOpen,
    isChanged,
    busy,
    whenFree,
    keep: draft.keep,
    open: whenFree(open),
    /** What its user would mostly choose, where they haven't chosen: it is no change. */
    fillIn(usual: Partial<F>): void {
      const isOwn = changesIn(form.value, opened.value)
      const free = Object.entries(usual).filter(([field]) => !(field in isOwn))
      Object.assign(form.value, Object.fromEntries(free))
      Object.assign(opened.value, copy(usual))
    },
    endArrived,
    save: () =>
      run(
        async () => {
          // It has ended, and is just closing.
          if (!isOpen.value) return false
          // Another tenant may be chosen before all is ready.
          const owner = currentOwner()
          // Also while its photos go out, who has left it and opens the next one waits for its end.
          return draft.send(async () => {
            const problem = (await record.ready?.(form.value)) || record.problem(form.value)
            if (problem) toast(problem)
            return !problem && send(owner)
          }, !id.value)
        },
        { hold: Boolean },
      ),
    /** Its user has thrown it away, if there was anything of theirs in it. */
    async discard(): Promise<void> {
      isAnother = isChanged.value
      isOpen.value = false
      if (isAnother) await draft.drop()
    },
  }
}
