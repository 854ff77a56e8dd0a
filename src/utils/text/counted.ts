/** The title of a list with its length; without one as long as nobody knows it. */
export const counted = (title: string, rows: readonly unknown[] | undefined): string =>
  rows ? `${title} (${rows.length})` : title
