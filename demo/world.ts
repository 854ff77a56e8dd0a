/** The state of one running server. */
import { randomUUID } from 'node:crypto'
import { createCompanies } from './data/company'
import { addNotice, type About } from './data/notices'
import { passwords, people, type Person } from './data/people'
import type { Company, Notice } from './data/records'

export interface StoredFile {
  name: string
  type: string
  bytes: Uint8Array<ArrayBuffer>
}

export function createWorld() {
  const companies = createCompanies()
  const sessions = new Map<string, Person>()
  const files = new Map<string, StoredFile>()
  const listeners = new Set<(notice: Notice, company: Company) => void>()

  return {
    companies,
    people,
    sessions,
    files,
    /** Sign-in names with their passwords; a changed one lasts until the server ends. */
    passwords: new Map<string, string>(Object.entries(passwords)),
    preferences: new Map<string, Record<string, unknown>>(),

    signIn(person: Person): string {
      const token = randomUUID()
      sessions.set(token, person)
      return token
    },

    /** The address is hard to guess, since pictures are shown without a session. */
    keep(file: StoredFile): string {
      const extension = /\.[a-z0-9]{1,5}$/i.exec(file.name)?.[0].toLowerCase() ?? ''
      const name = randomUUID() + extension
      files.set(name, file)
      return `/media/uploads/${name}`
    },

    /** Writes a notification and sends it to whoever listens. */
    notify(company: Company, person: Person, type: string, about?: About): Notice {
      const notice = addNotice(company, person, type, about)
      listeners.forEach((listener) => listener(notice, company))
      return notice
    },

    onNotice(listener: (notice: Notice, company: Company) => void) {
      listeners.add(listener)
    },
  }
}

export type World = ReturnType<typeof createWorld>
