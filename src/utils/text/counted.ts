/** The title of a list with its length; without one as long as nobody knows it. */
export const counted = (title: string, rows: readonly unknown[] | undefined): string =>
  rows ? `${title} (${rows.length})` : title

/** What goes on, with how far it is. */
export const outOf = (text: string, done: number, total: number): string =>
  total > 1 ? `${text} ${done}/${total}` : text
