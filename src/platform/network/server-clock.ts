/** The server's clock. A phone's own may be minutes off, and is set right when the network returns. */

let ahead: number | undefined

/** Reads the `Date` of a reply, which a server at another address may hide. */
export function noteServerTime(date: string | null): void {
  const time = Date.parse(date ?? '')
  // It leaves out the fractions of a second.
  if (!Number.isNaN(time)) ahead = time + 500 - Date.now()
}

/** How many ms it is ahead of the phone's; undefined until a reply has told it. */
export const serverAhead = (): number | undefined => ahead

/** The time by its clock, by the phone's until then. */
export const serverNow = (): number => Date.now() + (ahead ?? 0)
