// What every measured page can tell about itself. Runs before its own scripts.

// Lines for the console take time only while somebody listens, as the browser's driver does.
for (const level of ['debug', 'log', 'info', 'warn', 'error']) console[level] = () => {}

/** Resolves with the time at the end of the first frame that shows the element with nothing above it. */
globalThis.shown = (selector) =>
  new Promise((resolve) => {
    const isOnTop = (element) => {
      const { left, top, width, height } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
    }
    const look = () => {
      if (![...document.querySelectorAll(selector)].some(isOnTop)) {
        requestAnimationFrame(look)
        return
      }
      // The message comes when the frame is drawn.
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => resolve(performance.now()))
      port1.start()
      port2.postMessage(null)
    }
    requestAnimationFrame(look)
  })

/** Milliseconds from the next tap until the element is shown. */
globalThis.shownAfterTap = (selector) =>
  new Promise((resolve) => {
    const tapped = async ({ timeStamp }) => resolve((await globalThis.shown(selector)) - timeStamp)
    addEventListener('click', tapped, { capture: true, once: true })
  })

/** Milliseconds from the back key until the element is shown. */
globalThis.shownAfterBack = async (selector) => {
  const start = performance.now()
  history.back()
  return (await globalThis.shown(selector)) - start
}

/** Counts the frames that come late until `stop` is called. */
globalThis.countFrames = () => {
  const times = []
  let next = requestAnimationFrame(function note(time) {
    times.push(time)
    next = requestAnimationFrame(note)
  })
  return {
    stop() {
      cancelAnimationFrame(next)
      const due = Math.round(((times.at(-1) - times[0]) * 60) / 1000)
      return { due, dropped: due - (times.length - 1) }
    },
  }
}

/** The compressed bytes of everything that the page asked for before `time`. */
globalThis.loadedBefore = (time) =>
  [...performance.getEntriesByType('navigation'), ...performance.getEntriesByType('resource')]
    .filter(({ startTime }) => startTime < time)
    .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)

/** The style sheets that the page is drawn with. */
globalThis.styles = async () => {
  const sheets = [...document.querySelectorAll('link[rel=stylesheet]')]
  const texts = await Promise.all(sheets.map(async ({ href }) => (await fetch(href)).text()))
  return texts.join('\n')
}

// Starts to look at once.
globalThis.signInShown = globalThis.shown('button[type=submit]')
