const day = 86_400_000

/** An instant before now (or after, when negative), as records carry it. */
export const daysAgo = (days: number) => new Date(Date.now() - days * day).toISOString()

/** A calendar date that many days from today. */
export const dateIn = (days: number) => daysAgo(-days).slice(0, 10)

export const now = () => daysAgo(0)
