/** The notice that slides over any screen. One at a time; drawn by `app/overlays`. */
import { shallowRef } from 'vue'

export interface Notice {
  title: string
  /** May be empty. */
  detail: string
  tag: string
  action: string
  type: 'success' | 'warning'
}

/** Real pixels: the notice keeps its size on every screen. */
export interface NoticeBox {
  width: number
  left: number
  height: number
  /** Where the row with the tag and the action stands. */
  rowTop: number
}

export function noticeBox(windowWidth: number, hasDetail: boolean): NoticeBox {
  const width = Math.min(Math.max(windowWidth - 24, 280), 400)
  const left = Math.max(Math.round((windowWidth - width) / 2), 12)
  return hasDetail ? { width, left, height: 94, rowTop: 68 } : { width, left, height: 74, rowTop: 48 }
}

export const shownNotice = shallowRef<(Notice & { onTap: () => void }) | null>(null)

let timer: ReturnType<typeof setTimeout> | undefined

/** False when the notice could not be shown. A tap closes it and then calls `onTap`. */
export function showNotice(notice: Notice, onTap: () => void): boolean {
  closeNotice()
  shownNotice.value = {
    ...notice,
    onTap: () => {
      closeNotice()
      onTap()
    },
  }
  timer = setTimeout(closeNotice, 4200)
  return true
}

export function closeNotice(): void {
  clearTimeout(timer)
  shownNotice.value = null
}
