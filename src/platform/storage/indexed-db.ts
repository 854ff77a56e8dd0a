/** The device's own database, on which `database` and `file-addresses` stand. */
import { failure } from '../failures'

type Table = 'records' | 'files'

let opening: Promise<IDBDatabase> | undefined

/** Somebody waits for the answer, and can often do without. */
const mostSeconds = 10

/** Rejects when the device is silent for too long. Time in which the page sleeps doesn't count. */
async function inTime<T>(work: Promise<T>): Promise<T> {
  let clock: ReturnType<typeof setInterval> | undefined
  const tooLate = new Promise<never>((_, reject) => {
    let left = mostSeconds
    clock = setInterval(() => --left || reject(failure('unavailable')), 1000)
  })
  try {
    return await Promise.race([work, tooLate])
  } finally {
    clearInterval(clock)
  }
}

const underWay = new Set<IDBTransaction>()

/** Resolves when everything is stored. */
function follow(transaction: IDBTransaction): Promise<void> {
  underWay.add(transaction)
  const stored = new Promise<void>((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve())
    transaction.addEventListener('abort', () => reject(transaction.error))
  })
  stored.catch(() => {}).finally(() => underWay.delete(transaction))
  return stored
}

/** Answers false when the device has ended it already. */
function undo(transaction: IDBTransaction): boolean {
  try {
    transaction.abort()
    return true
  } catch {
    return false
  }
}

/** A page that was left does nothing until it is shown again. */
let inUse: Promise<void> = Promise.resolve()

// Safari keeps a page that was left for the way back, and with it all that it has under way: no other page could read
// or store anything. So it ends here, and `transact` does it again later.
addEventListener('pagehide', ({ persisted }) => {
  if (!persisted) return
  inUse = new Promise((resolve) => addEventListener('pageshow', () => resolve(), { once: true }))
  underWay.forEach(undo)
})

function create(database: IDBDatabase): void {
  const records = database.createObjectStore('records', { keyPath: ['kind', 'tenantId', 'userId', 'id'] })
  // They tell a record's age, and which pictures are still named, without reading a record.
  records.createIndex('age', ['kind', 'changed'])
  records.createIndex('files', 'files', { multiEntry: true })
  database.createObjectStore('files').createIndex('age', 'created')
}

function open(): Promise<IDBDatabase> {
  if (opening) return opening
  const forget = () => {
    opening = undefined
  }
  const asked = indexedDB.open('kalvio', 1)
  asked.addEventListener('upgradeneeded', () => {
    void follow(asked.transaction!)
    create(asked.result)
  })
  opening = inTime(answer(asked)).then((database) => {
    // The browser may end a connection, above all in the background: the next call opens another.
    database.addEventListener('close', forget)
    database.addEventListener('versionchange', () => {
      forget()
      database.close()
    })
    return database
  })
  opening.catch(forget)
  return opening
}

export function answer<T>(asked: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    asked.addEventListener('success', () => resolve(asked.result))
    asked.addEventListener('error', () => reject(asked.error))
  })
}

async function begin(tables: Table[], mode: IDBTransactionMode): Promise<IDBTransaction> {
  const start = async () => {
    const database = await open()
    await inUse
    // Stored means on the disk: the battery may be empty the next moment.
    return database.transaction(tables, mode, { durability: 'strict' })
  }
  try {
    return await start()
  } catch {
    opening = undefined
    return start()
  }
}

/**
 * Does all of `work` or nothing of it, and resolves when the device has stored it. `work` may wait for the tables'
 * answers and for nothing else: the transaction ends when it asks for nothing more. It runs again when the page was left
 * meanwhile.
 */
export async function transact<T>(
  mode: IDBTransactionMode,
  tables: Table[],
  work: (transaction: IDBTransaction) => Promise<T>,
): Promise<T> {
  const transaction = await begin(tables, mode)
  const before = inUse
  const stored = follow(transaction)
  const all = async () => {
    const result = await work(transaction)
    await stored
    return result
  }
  try {
    return await inTime(all())
  } catch (error) {
    const isUndone = undo(transaction)
    if (inUse !== before) return transact(mode, tables, work)
    // What the device has ended by itself, it knows why.
    throw isUndone ? error : (transaction.error ?? error)
  }
}

type MakeRoom = (tables: Table[]) => Promise<boolean>
let makeRoom: MakeRoom = async () => false

/** What to give up when the device is full, by the tables that need room. Answers whether something went. */
export function whenFull(free: MakeRoom): void {
  makeRoom = free
}

const isFull = (error: unknown) => error instanceof DOMException && error.name === 'QuotaExceededError'

let isLasting = false

/** Without this a browser short of space may delete drafts. */
function askToLast(): void {
  if (!isLasting) navigator.storage?.persist?.().catch(() => {})
  isLasting = true
}

/**
 * As `transact`, for what adds to the device: a full one gives up something and gets it again. Not for ever: some free
 * the room only later.
 */
export async function store<T>(
  tables: Table[],
  work: (transaction: IDBTransaction) => Promise<T>,
  tries = 7,
): Promise<T> {
  askToLast()
  try {
    return await transact('readwrite', tables, work)
  } catch (error) {
    if (tries > 1 && isFull(error) && (await makeRoom(tables))) return store(tables, work, tries - 1)
    throw error instanceof DOMException ? failure(isFull(error) ? 'full' : 'failed', error) : error
  }
}
