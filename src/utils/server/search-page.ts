import { spellings } from '@/utils/text/match'
import type { Page } from './replies'

/** A page of what fits a word in one of its forms. Nothing typed is asked for as undefined. */
export async function searchPage<T>(
  typed: string,
  idOf: (row: T) => string,
  ask: (word?: string) => Promise<Page<T>>,
): Promise<Page<T>> {
  const pages = await Promise.all(spellings(typed.trim()).map((word) => ask(word || undefined)))
  if (pages.length === 1) return pages[0]!
  const rows = [...new Map(pages.flatMap((page) => page.rows).map((row) => [idOf(row), row])).values()]
  return {
    rows,
    total: Math.max(rows.length, ...pages.map(({ total = 0 }) => total)),
    more: pages.some(({ more }) => more),
  }
}
