/** The files that this page holds, by their address. */
import { shallowReactive } from 'vue'
import type { LocalFile } from '@/types'
import { asFailure, failure } from '../failures'
import { answer, store, transact } from './indexed-db'
import { storedTexts } from './store'

/** Bytes and type: Safari refuses to store a `Blob` in a private tab, and now and then elsewhere. */
interface KeptFile {
  data: ArrayBuffer
  type?: string
  /** Milliseconds; `sent` once the server has it, too. */
  created: number
}

const sent = 0
const unusedAfter = 86_400_000
/** An empty picture, until the device has found the real one. */
const blank = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

/** Null for one that is gone. Views follow it: a kept file is read when it is first shown. */
const blobs = shallowReactive(new Map<string, Blob | null>())
const shownAs = new Map<string, string>()

/** Files that aren't kept live as long as the page: the device knows nothing of them. */
const passing = 'once-'

const idOf = (file: string) => /^local:\/\/([^/]+)\//.exec(file)?.[1] ?? ''

/** Undefined when the device has to be asked. */
const loadedOf = (id: string) => blobs.get(id) ?? (id.startsWith(passing) || blobs.has(id) ? null : undefined)

async function recall(id: string): Promise<Blob | null> {
  const loaded = loadedOf(id)
  if (loaded !== undefined) return loaded
  const kept = await transact('readonly', ['files'], (transaction) =>
    answer<KeptFile | undefined>(transaction.objectStore('files').get(id)),
  )
  const data = kept ? new Blob([kept.data], { type: kept.type }) : null
  await hold(id, data)
  return data
}

export function asDataUrl(data: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(reader.result as string))
    reader.addEventListener('error', () => reject(asFailure(reader.error)))
    reader.readAsDataURL(data)
  })
}

const mayHoldScript = ({ type }: Blob) => /html|xml|xsl/i.test(type)

/**
 * Opened in a tab of its own, a drawing from a stranger would run its script as this app, which has the session. A data
 * address belongs to nobody.
 */
async function hold(id: string, data: Blob | null): Promise<void> {
  const address = data && mayHoldScript(data) && (await asDataUrl(data))
  if (blobs.has(id)) return
  if (address) shownAs.set(id, address)
  blobs.set(id, data)
}

export function isLocal(address: string): boolean {
  return /^(local|data|blob|file|content):/i.test(address)
}

/** The same for the same text. */
function markOf(text: string): string {
  let mark = 0
  for (let at = 0; at < text.length; at++) mark = (Math.imul(mark, 31) + text.charCodeAt(at)) >>> 0
  return mark.toString(36)
}

/** The last segment of the address: the file's name. A drawing, which has none, is named by what it shows. */
export function nameOf(file: string): string {
  if (file.startsWith('data:')) return `file-${markOf(file)}.${/^data:\w+\/(\w+)/.exec(file)?.[1] ?? 'bin'}`
  return file.split('/').at(-1) || 'file'
}

/**
 * An address for <img> and the like; '' for a file that is gone. A view that shows it follows it: of a kept file it
 * shows nothing for a moment. Never store it: it dies with the page.
 */
export function url(file: string): string {
  if (!file.startsWith('local:')) return file
  const id = idOf(file)
  const data = loadedOf(id)
  if (data === undefined) recall(id).catch(() => {})
  if (!data) return data === null ? '' : blank
  const address = shownAs.get(id) ?? URL.createObjectURL(data)
  shownAs.set(id, address)
  return address
}

export async function blobOf(file: string): Promise<Blob> {
  if (!file.startsWith('local:')) {
    const reply = await fetch(file).catch((error: unknown) => {
      throw failure('unavailable', error)
    })
    if (!reply.ok) throw failure('unavailable')
    return reply.blob()
  }
  const data = await recall(idOf(file))
  if (!data) throw failure('unavailable')
  return data
}

/** Signs that mean something in an address would cut the name short. */
const safeName = (name: string) => name.replace(/[\p{Cc}/\\?#%:*"<>|]+/gu, '_').trim() || 'file'

export async function add(data: Blob, name: string, keep: boolean): Promise<LocalFile> {
  const id = `${keep ? '' : passing}${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`
  if (keep) {
    const kept: KeptFile = { data: await data.arrayBuffer(), type: data.type, created: Date.now() }
    await store(['files'], (transaction) => answer(transaction.objectStore('files').put(kept, id)))
  }
  await hold(id, data)
  return `local://${id}/${safeName(name)}`
}

function forget(id: string): void {
  URL.revokeObjectURL(shownAs.get(id) ?? '')
  shownAs.delete(id)
  blobs.set(id, null)
}

const removeAll = (ids: readonly string[]) =>
  transact('readwrite', ['files'], async (transaction) => {
    const files = transaction.objectStore('files')
    await Promise.all(ids.map((id) => answer(files.delete(id))))
  })

export async function remove(file: string): Promise<void> {
  const id = idOf(file)
  if (!id) return
  forget(id)
  if (!id.startsWith(passing)) await removeAll([id])
}

async function giveUp(ids: readonly string[]): Promise<boolean> {
  for (const id of ids) forget(id)
  if (ids.length) await removeAll(ids)
  return ids.length > 0
}

/**
 * Removes files that nothing stored names any more, and answers whether any went: old ones, and those of `dropped` records.
 * Reads neither files nor records.
 */
export async function removeUnused(dropped: readonly string[] = []): Promise<boolean> {
  const texts = storedTexts()
  const unused = await transact('readonly', ['files', 'records'], async (transaction) => {
    const old = IDBKeyRange.upperBound(Date.now() - unusedAfter)
    const aged = (await answer(transaction.objectStore('files').index('age').getAllKeys(old))) as string[]
    const ids = [...new Set([...aged, ...dropped])]
    const named = transaction.objectStore('records').index('files')
    const isNamed = await Promise.all(ids.map((id) => answer(named.getKey(id))))
    return ids.filter((id, at) => isNamed[at] === undefined && !texts.some((text) => text.includes(id)))
  })
  return giveUp(unused)
}

/** Marks a file that the server has, too. A device that is too full for that gives it up. */
export const markSent = (file: string): Promise<void> =>
  transact('readwrite', ['files'], async (transaction) => {
    const files = transaction.objectStore('files')
    const kept = await answer<KeptFile | undefined>(files.get(idOf(file)))
    if (kept) await answer(files.put({ ...kept, created: sent }, idOf(file)))
  }).catch(() => remove(file))

/** Removes files that the server has, the oldest first, and answers whether any went. */
export const removeSent = async (most: number): Promise<boolean> =>
  giveUp(
    await transact('readonly', ['files'], (transaction) =>
      answer(transaction.objectStore('files').index('age').getAllKeys(sent, most) as IDBRequest<string[]>),
    ),
  )
