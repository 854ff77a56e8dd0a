/** The drawn tags of the markers: made when they are needed first, and kept as long as the screen. */
import { onScopeDispose, shallowRef, watch, type ShallowRef } from 'vue'
import { writeLog } from '@/utils/log'
import { generateMarkerTagIcon, type TagLook, type TagPicture } from './tag-picture'

/** So many appear together: one by one, the map would be drawn anew for each. */
const atOnce = 120
/** Between so many the user's finger has its turn. */
const inOneGo = 10

export const tagKey = ({ name, isPale, colour, text }: TagLook) => [isPale, name, text, colour].join('|')

type DrawTag = (look: TagLook) => TagPicture | null

/** Draws in the app's font, as sharp as the screen. */
export function tagDrawer(): DrawTag {
  const canvas = document.createElement('canvas')
  // The smallest words of the app, at the size at which tags are shown.
  const font = `600 20px ${getComputedStyle(document.body).fontFamily}`
  return (look) => generateMarkerTagIcon(canvas, look, font, devicePixelRatio)
}

type Tags = ReadonlyMap<string, TagPicture | null>

/** By their key; null for one that couldn't be drawn. */
export function useTags(looks: () => readonly TagLook[], draw: DrawTag): Readonly<ShallowRef<Tags>> {
  const made = shallowRef<Tags>(new Map())
  let isDrawing = false
  let isOver = false
  onScopeDispose(() => (isOver = true))

  function tryDrawing(look: TagLook): TagPicture | null {
    try {
      return draw(look)
    } catch (error) {
      writeLog('warn', 'pages/equipment', '[Equipment] marker not drawn:', error)
      return null
    }
  }

  async function drawMissing(): Promise<void> {
    if (isDrawing) return
    isDrawing = true
    const done = new Set<string>()
    for (;;) {
      const all = new Map(looks().map((look) => [tagKey(look), look]))
      const missing = [...all].filter(([key]) => !made.value.get(key) && !done.has(key)).slice(0, atOnce)
      if (!missing.length || isOver) break
      const next = new Map(made.value)
      for (const [index, [key, look]] of missing.entries()) {
        next.set(key, tryDrawing(look))
        done.add(key)
        if (index % inOneGo === inOneGo - 1) await new Promise((resolve) => setTimeout(resolve))
      }
      made.value = next
    }
    isDrawing = false
  }

  watch(looks, () => void drawMissing(), { immediate: true })
  return made
}
