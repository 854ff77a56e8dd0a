/** Runs the work unless another tab of this browser is at it: then the answer is undefined. */
export async function inOneTab<T>(name: string, work: () => Promise<T>): Promise<T | undefined> {
  // Browsers have locks only where the app is served safely.
  if (!navigator.locks) return work()
  return navigator.locks.request(name, { ifAvailable: true }, async (lock) => (lock ? work() : undefined))
}

/** Resolves when no tab is at it any more. */
export const untilFree = async (name: string): Promise<void> => navigator.locks?.request(name, () => {})
