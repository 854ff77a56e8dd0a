/** The files that this page holds, by their address. */
import { createStore, del, entries, get, set } from 'idb-keyval'
import { shallowReactive } from 'vue'
import type { LocalFile } from '@/types'
import { failure } from './failures'
import { writeLine } from './log'
import { ready as storeReady, storedTexts } from './store'

interface KeptFile {
  data: Blob
  /** Milliseconds. */
  created: number
}

const database = createStore('kalvio-files', 'files')
const unusedAfter = 86_400_000

/** Views follow it: what another tab has kept since this one started comes a moment later. */
const blobs = shallowReactive(new Map<string, Blob>())
const shownAs = new Map<string, string>()

const idOf = (file: string) => /^local:\/\/([^/]+)\//.exec(file)?.[1] ?? ''

/** Awaited before the first screen: then the address of each kept picture is known at once. */
export const ready: Promise<void> = Promise.all([entries<string, KeptFile>(database), storeReady])
  .then(async ([kept]) => {
    for (const [id, file] of kept) blobs.set(id, file.data)
    const named = new Set<string>()
    for (const text of storedTexts()) {
      for (const [, id] of text.matchAll(/local:\/\/([^/]+)\//g)) named.add(id!)
    }
    const unused = kept.filter(([id, { created }]) => !named.has(id) && Date.now() - created > unusedAfter)
    for (const [id] of unused) forget(id)
    await Promise.all(unused.map(([id]) => del(id, database)))
  })
  .catch((error: unknown) => writeLine('error', '[files] the kept files could not be read', error))

async function recall(id: string): Promise<Blob | undefined> {
  const kept = await get<KeptFile>(id, database)
  if (kept) blobs.set(id, kept.data)
  return kept?.data
}

export function isLocal(address: string): boolean {
  return /^(local|data|blob|file|content):/i.test(address)
}

/** The last segment of the address: the file's name. */
export function nameOf(file: string): string {
  if (file.startsWith('data:')) return `file.${/^data:\w+\/(\w+)/.exec(file)?.[1] ?? 'bin'}`
  return file.split('/').at(-1) || 'file'
}

/** An address for <img> and the like; '' for a file that is gone. Never store it: it dies with the page. */
export function url(file: string): string {
  if (!file.startsWith('local:')) return file
  const id = idOf(file)
  const known = shownAs.get(id)
  const data = blobs.get(id)
  if (!data) void recall(id).catch(() => {})
  if (known || !data) return known ?? ''
  const address = URL.createObjectURL(data)
  shownAs.set(id, address)
  return address
}

export async function blobOf(file: string): Promise<Blob> {
  if (!file.startsWith('local:')) {
    const data = await fetch(file).catch((error: unknown) => {
      throw failure('unavailable', error)
    })
    return data.blob()
  }
  const data = blobs.get(idOf(file)) ?? (await recall(idOf(file)))
  if (!data) throw failure('unavailable')
  return data
}

/** Signs that mean something in an address would cut the name short. */
const safeName = (name: string) => name.replace(/[\p{Cc}/\\?#%:*"<>|]+/gu, '_').trim() || 'file'

export async function add(data: Blob, name: string, keep: boolean): Promise<LocalFile> {
  const id = `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`
  if (keep) {
    await set(id, { data, created: Date.now() } satisfies KeptFile, database).catch((error: unknown) => {
      throw failure('failed', error)
    })
  }
  blobs.set(id, data)
  return `local://${id}/${safeName(name)}`
}

function forget(id: string): void {
  URL.revokeObjectURL(shownAs.get(id) ?? '')
  shownAs.delete(id)
  blobs.delete(id)
}

export async function remove(file: string): Promise<void> {
  const id = idOf(file)
  if (!id) return
  forget(id)
  await del(id, database)
}
