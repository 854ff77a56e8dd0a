/**
 * What somebody has changed in a record since it was read. An update replaces the whole record: with only these changes
 * put into it as it is now, all that others have changed meanwhile stays.
 */
export const changesIn = <T extends object>(now: T, before: object): Partial<T> =>
  Object.fromEntries(
    Object.entries(now).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify((before as Record<string, unknown>)[name]),
    ),
  ) as Partial<T>
