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
