/** Which pictures the full view shows. Drawn by `app/overlays`. */
import { shallowRef } from 'vue'
import { url } from './file-addresses'
import { coverWithFullView } from './pages'

export interface PictureView {
  pictures: string[]
  start: number
  close(): void
}

export const shownPictures = shallowRef<PictureView | null>(null)

/** Local or http addresses; `start` is the index of the first one shown. */
export function preview(addresses: string[], start = 0): void {
  const pictures = addresses.map(url).filter(Boolean)
  if (!pictures.length) return
  shownPictures.value?.close()
  const view: PictureView = {
    pictures,
    start: Math.min(Math.max(start, 0), pictures.length - 1),
    close() {
      if (shownPictures.value === view) shownPictures.value = null
      uncover()
    },
  }
  const uncover = coverWithFullView(() => view.close())
  shownPictures.value = view
}
