/**
 * One entry of the browser's history for each level that the back key closes: a screen, or a full view above it.
 * Steps take their time: a step back followed at once by a new entry loses that entry, so each is waited for.
 */
interface Entry {
  level: number
}

let level = 1
/** The last entry that is there. After a step back it lies ahead. */
let last = 1
let arrive: (() => void) | null = null

const levelOf = (state: unknown) => (state as Entry | null)?.level

/** `onMove` is called after each step that the user took. */
export async function startHistory(onMove: () => void): Promise<void> {
  history.scrollRestoration = 'manual'
  addEventListener('popstate', (event) => {
    const reached = levelOf(event.state)
    if (reached === undefined) history.replaceState({ level } satisfies Entry, '')
    else level = reached
    if (arrive) arrive()
    else onMove()
  })
  level = levelOf(history.state) ?? 1
  // Entries of the page before a reload: go back to the first, which doesn't load anything.
  await stepTo(1)
  history.replaceState({ level } satisfies Entry, '')
}

export const currentLevel = (): number => level

/**
 * An entry that lies ahead is taken again. From one that is added more than ten seconds after a tap, Safari's back
 * gesture goes two steps.
 */
export async function settleAt(target: number): Promise<void> {
  await stepTo(Math.min(target, last))
  while (level < target) {
    level += 1
    last = level
    history.pushState({ level } satisfies Entry, '')
  }
}

export async function stepTo(target: number): Promise<void> {
  if (target === level) return
  await new Promise<void>((resolve) => {
    // The browser may ignore a step, for instance while the page is being closed.
    const timer = setTimeout(done, 1000)
    function done() {
      clearTimeout(timer)
      arrive = null
      resolve()
    }
    arrive = done
    history.go(target - level)
  })
}
