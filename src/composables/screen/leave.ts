import * as pages from '@/platform/screens/pages'

/**
 * Goes back, or leads elsewhere when nothing lies below or going back fails. To leave after a pause in which a
 * message can be read, call it in `later` of the screen's own `usePage`, which acts only while that screen is on top.
 */
export async function backOr(other: () => unknown): Promise<void> {
  if (pages.depth() > 1) {
    try {
      await pages.back()
      return
    } catch {
      // There was nothing to go back to after all.
    }
  }
  await other()
}

/** For what follows a wait: a covered screen leads on when it is uncovered, a closed one never. */
export const untilOnTop = (page: pages.Page): Promise<void> =>
  page.isTop() ? Promise.resolve() : new Promise((resolve) => page.onShow(resolve))
