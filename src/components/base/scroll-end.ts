/**
 * Tells when the end of a scrolled content is near, also when all of it fits. It tells again only after a scroll or a
 * change of height, for a page that can't be loaded would else be asked for without end.
 */
export function endWatcher(distance: () => number, tell: () => void) {
  let seen = ''
  return (area: { scrollTop: number; clientHeight: number; scrollHeight: number }): void => {
    const state = `${Math.round(area.scrollTop)}/${area.scrollHeight}/${area.clientHeight}`
    if (state === seen || area.clientHeight === 0) return
    seen = state
    if (area.scrollHeight - area.clientHeight - area.scrollTop <= distance()) tell()
  }
}
