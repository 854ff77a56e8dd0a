/** Which pictures the full view shows. Drawn by `app/overlays`. */
import { shallowRef } from 'vue'
import { url } from '../storage/file-addresses'
import { coverWithFullView } from './pages'

export interface PictureView {
  /** Views follow them: one may still have to be read from the device. */
  readonly pictures: string[]
  start: number
  /** Its address as it was handed in, which names the file. */
  fileOf(picture: string): string
  close(): void
}

export const shownPictures = shallowRef<PictureView | null>(null)

/** Local or http addresses; `start` is the index of the first one shown. Those that are gone are left out. */
export function preview(addresses: string[], start = 0): void {
  const find = (among = addresses) => among.map(url).filter(Boolean)
  const count = find().length
  if (!count) return
  shownPictures.value?.close()
  const view: PictureView = {
    get pictures() {
      return find()
    },
    start: Math.min(find(addresses.slice(0, Math.max(start, 0))).length, count - 1),
    fileOf: (picture) => addresses.find((address) => url(address) === picture) ?? picture,
    close() {
      if (shownPictures.value === view) shownPictures.value = null
      uncover()
    },
  }
  const uncover = coverWithFullView(() => view.close())
  shownPictures.value = view
}
