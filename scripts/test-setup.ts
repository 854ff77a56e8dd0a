// Unit tests run without a browser: give the storage layer a database in memory.
import 'fake-indexeddb/auto'
import { afterAll, vi } from 'vitest'

const next = setImmediate

/** What a closed screen still stores ends before the page goes on which it runs. */
afterAll(async () => {
  for (let turn = 0; turn < 300; turn++) {
    await new Promise((resolve) => next(resolve))
  }
})

/** A busy machine is no fault: by itself, a wait ends after a second. */
const { waitFor, waitUntil } = vi
vi.waitFor = (work, options = { timeout: 60_000 }) => waitFor(work, options)
vi.waitUntil = (work, options = { timeout: 60_000 }) => waitUntil(work, options)
