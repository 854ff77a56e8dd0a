/** What is signed: the work of one day, by the customer, the technician or both. */
import { computed, reactive, ref, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { usePause } from '@/composables/reading/pause'
import { merging } from '@/composables/writing/merging'
import { useDraft } from '@/composables/writing/drafts'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { addSignature, getSignature, getSignatureCards, getSignatures } from '@/utils/api'
import { inFormWords, RequestError } from '@/utils/server/request-error'
import { getStoredUserId } from '@/utils/session/current-user'
import { currentOwner } from '@/utils/session/owner'
import type {
  PendingSignatureGroup,
  ServiceDay,
  ServiceSignatureRecord,
  SignatureBody,
} from '@/utils/server/endpoints/signatures'
import { todayYmd } from '@/utils/text/format'
import { labelled, translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { mayHaveArrived } from '@/utils/server/failure'
import { soon } from '@/utils/within'
import { reason, t } from './texts'

export type Signer = 'customer' | 'technician'

/** After a success, in milliseconds. */
const timeToRead = 800

const newForm = () => ({
  customer_id: '',
  technician_id: getStoredUserId() ?? '',
  service_date: todayYmd(),
  signer: '',
  remarks: '',
  /** The signatures as data URLs. */
  customer: '',
  technician: '',
})

/** What is signed for that work by now; null when nobody has signed. */
async function readSigned({ customer_id, technician_id, service_date }: ServiceDay) {
  const filter = { date_from: service_date, date_to: service_date, customer_id, technician_id }
  const isIt = (one: ServiceDay) => one.customer_id === customer_id && one.technician_id === technician_id
  const listed = (await getSignatures(filter)).find(isIt)
  // A list may leave out the signer's name and the remarks.
  return listed ? getSignature(listed.signature_id) : null
}

/** What is written beside the signatures. */
type Words = Pick<SignatureBody, 'customer_signer_name' | 'remarks'>

const signedIn = (signed?: ServiceSignatureRecord | null) => ({
  customer: signed?.customer_signature_image_path || null,
  technician: signed?.technician_signature_image_path || null,
  signer: signed?.customer_signer_name || null,
  remarks: signed?.remarks || null,
})

/** A drawing comes back as an address: it has arrived when there is one that wasn't there before. */
function hasArrived(
  body: SignatureBody,
  before: ServiceSignatureRecord | null,
  now: ServiceSignatureRecord | null,
): boolean {
  const [old, found] = [signedIn(before), signedIn(now)]
  const isNew = (who: Signer) => found[who] !== null && found[who] !== old[who]
  return (['customer', 'technician'] as const).every((who) => !body[`${who}_signature_base64`] || isNew(who))
}

/**
 * What somebody else has signed meanwhile for the same work stays. Null when it isn't to be sent. `tried` went out from
 * here before, and nobody has heard how that ended: the signatures that are there by now may be its own.
 */
async function withOthers(
  body: SignatureBody,
  now: ServiceSignatureRecord,
  before: ServiceSignatureRecord | null,
  tried: readonly Words[],
): Promise<SignatureBody | null> {
  const [theirs, old] = [signedIn(now), signedIn(before)]
  const wordsOf = (one: Words) => ({ signer: one.customer_signer_name, remarks: one.remarks })
  const own = {
    customer: body.customer_signature_base64 ?? old.customer,
    technician: body.technician_signature_base64 ?? old.technician,
    ...wordsOf(body),
  }
  const sent = tried.map((one) => ({ ...theirs, ...wordsOf(one) }))
  const { fields, mayReplace } = merging()
  const names = {
    customer: t('customerSign'),
    technician: t('technicianSign'),
    signer: t('signerName'),
    remarks: t('remarks'),
  }
  const typed = ['signer', 'remarks']
  const { signer = null, remarks = null } = fields(theirs, own, [old, ...sent], names, typed)
  if (!(await mayReplace(`${now.customer_name || now.customer_id} ${now.service_date}`))) return null
  // A name belongs to its signature.
  return { ...body, remarks, ...(!body.customer_signature_base64 && { customer_signer_name: signer }) }
}

export function useSignForm() {
  const form = reactive(newForm())
  /** Whose work it is was settled before, and this names them. */
  const locked = ref<PendingSignatureGroup | ServiceSignatureRecord | null>(null)
  /** The customer has signed this record; only the technician is missing. */
  const record = ref<ServiceSignatureRecord | null>(null)
  const { busy, run, whenFree } = useBusy()

  const day = (): ServiceDay => ({
    customer_id: form.customer_id,
    technician_id: form.technician_id,
    service_date: form.service_date,
  })
  const isWhole = () => Object.values(day()).every(Boolean)
  const cards = useLoad(async () => (isWhole() ? getSignatureCards(day()) : []), {
    about: () => JSON.stringify(day()),
    failed: (error) => writeLog('warn', 'pages/service-signature', '[ServiceSignature] no cards', error),
  })
  const pause = usePause(() => cards.load(), 200)
  const typed = () => JSON.stringify([form.signer, form.remarks])
  let opened = typed()
  /** The server has the signatures. */
  const isSent = ref(false)
  const isUnsaved = () => Boolean(form.customer || form.technician || typed() !== opened) && !isSent.value
  const works = () =>
    cards.value.value && JSON.stringify(cards.value.value.map((card) => [card.card_id, card.work_order_ids]))
  /** What the signatures that are in the form again were given for, until the list is there. */
  let signedFor: string | undefined
  function checkWorks(): void {
    const now = works()
    if (now === undefined) return
    if (signedFor !== undefined && signedFor !== now && (form.customer || form.technician)) {
      form.customer = form.technician = ''
      toast(t('worksChanged'), { duration: 4000 })
    }
    signedFor = undefined
  }
  watch(() => cards.value.value, checkWorks)
  /** What went out from this form without an answer. */
  let tried: readonly Words[] = []
  /** A customer who has signed may be gone when the app is opened again. */
  const draft = useDraft({
    type: 'signature',
    read: () => ({ form: { ...form }, works: signedFor ?? works(), tried }),
    show(kept) {
      Object.assign(form, kept.form)
      signedFor = kept.works
      tried = kept.tried
      checkWorks()
    },
    isStarted: () => locked.value !== null && isUnsaved(),
  })
  const write = useSureWrite<unknown>()

  watch(
    () => JSON.stringify(day()),
    () => {
      if (locked.value) return
      // They were given for another list.
      form.customer = form.technician = ''
      cards.clear()
      pause.begin()
    },
  )

  function open(of: PendingSignatureGroup | ServiceSignatureRecord | null, fields: Partial<typeof form>) {
    const next = of ? JSON.stringify([of.customer_id, of.technician_id, of.service_date]) : ''
    void draft.open('signature_id' in (of ?? {}) ? `${next} technician` : next)
    isSent.value = false
    tried = []
    signedFor = undefined
    locked.value = of
    record.value = null
    Object.assign(form, newForm(), fields)
    opened = typed()
    cards.clear()
    pause.cancel()
    void cards.load()
  }

  function missing(): string {
    if (!form.customer_id) return t('errCustomer')
    if (!form.technician_id) return t('errTechnician')
    if (!form.service_date) return t('errDate')
    if (form.customer || (locked.value && form.technician)) return ''
    return record.value ? translate('inspection.signFirst') : t('errCustomerSign')
  }

  return {
    form,
    locked,
    record,
    cards,
    submitting: busy,
    /** Nobody signs for a list that isn't there. */
    isReady: computed(() => cards.value.value !== undefined && !cards.loading.value && !pause.waiting.value),
    openFree: (fields: Partial<ServiceDay>) => open(null, fields),
    openFor: (group: PendingSignatureGroup) =>
      open(group, {
        customer_id: group.customer_id,
        technician_id: group.technician_id,
        service_date: group.service_date,
      }),
    addTechnician(signed: ServiceSignatureRecord): void {
      open(signed, {
        customer_id: signed.customer_id,
        technician_id: signed.technician_id,
        service_date: signed.service_date,
        signer: signed.customer_signer_name ?? '',
        remarks: signed.remarks ?? '',
      })
      record.value = signed
    },
    isUnsaved,
    whenFree,
    clear: () => open(null, {}),
    /** Its user has thrown it away. */
    discard: draft.drop,

    /**
     * `isLeft` tells whether its user has gone on meanwhile. Who hasn't has some time to read how it ended; the form stays as
     * it is until then, so that nothing is sent twice.
     */
    async submit(isLeft: () => boolean, done: () => unknown): Promise<void> {
      const text = missing()
      if (text) {
        toast(text, { icon: 'error' })
        return
      }
      await run(async () => {
        const entered: SignatureBody = {
          ...day(),
          customer_signer_name: form.signer || null,
          remarks: form.remarks || null,
          overwrite: true,
          ...(form.customer && { customer_signature_base64: form.customer }),
          ...(form.technician && { technician_signature_base64: form.technician }),
        }
        const owner = currentOwner()
        // Undefined when nobody tells it in time.
        const now = await soon(readSigned(entered))
        const body = now ? await withOthers(entered, now, record.value, tried) : entered
        if (!body) return toast(translate('common.notSaved'))
        try {
          await write(
            JSON.stringify(body),
            async () => {
              const reply = await addSignature(body)
              if (!reply?.success && !reply?.data) throw new RequestError(t('submitFailed'), 400)
              return reply
            },
            async () => (now !== undefined && hasArrived(body, now, await readSigned(body))) || undefined,
            owner,
          )
        } catch (error) {
          const { customer_signer_name, remarks } = body
          if (mayHaveArrived(error)) tried = [...tried, { customer_signer_name, remarks }]
          void draft.keep()
          writeLog('error', 'pages/service-signature', '[ServiceSignature] not submitted', error)
          const names = {
            service_date: t('serviceDate'),
            customer_signer_name: t('signerName'),
            remarks: t('remarks'),
          }
          const why = reason(inFormWords(error, names), 'submitFailed')
          toast(isLeft() ? labelled(t('submitFailed'), why) : why, { icon: 'error' })
          return
        }
        toast(t('submitSuccess'), { icon: 'success' })
        isSent.value = true
        void draft.drop()
        if (!isLeft()) await new Promise((resolve) => setTimeout(resolve, timeToRead))
        done()
      })
    },
  }
}
export type SignForm = ReturnType<typeof useSignForm>
