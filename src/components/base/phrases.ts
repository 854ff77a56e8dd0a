import { getCurrentLocale } from '@/utils/i18n'

/** Invisible, and the only place where `word-break: keep-all` breaks a Japanese line. */
const mayBreak = '\u200B'
/** Particles, endings and signs stay with the word before them: "SOPを", "見る". */
const belongsToWord = /\u200B(?=[\p{Script=Hiragana}\p{P}])/gu
let words: Intl.Segmenter | undefined

function divide(element: HTMLElement): void {
  if (getCurrentLocale() !== 'ja' || CSS.supports('word-break', 'auto-phrase')) return
  words ??= new Intl.Segmenter('ja', { granularity: 'word' })
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    if (!node.data.includes(mayBreak)) {
      const divided = [...words.segment(node.data)].map(({ segment }) => segment).join(mayBreak)
      node.data = divided.replace(belongsToWord, '')
    }
  }
}

/** For short texts, which `styles/global.css` breaks between phrases: Safari knows none, and would do so inside a word. */
export const vPhrases = {
  mounted(element: HTMLElement) {
    element.dataset.phrases = ''
    divide(element)
  },
  updated: divide,
}
