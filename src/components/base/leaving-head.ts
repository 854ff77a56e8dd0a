import { onBeforeUnmount, onMounted, onUpdated, type Ref } from 'vue'

/**
 * Lets what stands above a list scroll away with it, so that a small phone shows more than one card. The list lies
 * below the head and leaves as much room on top (`--head`); each list beside others has its own place.
 */
export function useLeavingHead(
  head: Readonly<Ref<HTMLElement | null>>,
  content: Readonly<Ref<HTMLElement | null>>,
  isLeaving: () => boolean,
) {
  function follow() {
    if (!head.value || !content.value) return
    const lists = [...content.value.querySelectorAll<HTMLElement>('.scroll-area')]
    const top = (isLeaving() && lists.find((list) => list.offsetParent)?.scrollTop) || 0
    // To ask for it costs a layout: a head that stays is spared that.
    const height = isLeaving() ? head.value.offsetHeight : 0
    const gone = Math.min(Math.max(0, top), height)
    content.value.style.setProperty('--head', isLeaving() ? `${height}px` : '')
    // What has left isn't drawn over the header; an open choice still reaches down over the list.
    Object.assign(head.value.style, {
      marginBottom: isLeaving() ? `${-height}px` : '',
      transform: gone ? `translateY(${-gone}px)` : '',
      clipPath: gone ? `inset(${gone}px 0 -100vh)` : '',
    })
  }
  let size: ResizeObserver | undefined
  onMounted(() => {
    if (!head.value) return
    size = new ResizeObserver(follow)
    size.observe(head.value)
  })
  // Before the frame is drawn, when its layout is due anyway.
  onUpdated(() => requestAnimationFrame(follow))
  onBeforeUnmount(() => size?.disconnect())
  return follow
}
