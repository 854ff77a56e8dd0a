/** Pictures from the camera or the album, and a full view of them. */
import type { LocalFile } from '@/types'
import { failure } from '../failures'
import { create } from './files'

export { preview } from '../screens/picture-view'

interface PickOptions {
  from: 'camera' | 'album' | 'both'
  /** 1 unless given. */
  count?: number
  /** True unless given: the longest side becomes 1600 px at most, but for long screenshots and panoramas. */
  compress?: boolean
  /** Hears how many were chosen, also beyond `count`, before they are made smaller: a cheap phone takes seconds for each. */
  onChosen?(count: number): void
}

const longestSide = 1600
/** Narrower, the text of a long screenshot can't be read. */
const shortestSide = 720
/** iPhones draw no more. */
const mostPixels = 16_700_000
const jpegQuality = 0.8

/**
 * At most `count` pictures, none when the user backed out. Those that can't be read are left out, and it rejects when none
 * can. Call it within seconds of a tap.
 */
export async function pick(options: PickOptions): Promise<LocalFile[]> {
  const { from, count = 1, compress = true, onChosen } = options
  // Browsers limit neither the number of pictures nor their size.
  const chosen = await choose(from, count > 1 && from !== 'camera')
  if (chosen.length) onChosen?.(chosen.length)
  const pictures: LocalFile[] = []
  let problem: unknown
  for (const file of chosen.slice(0, count)) {
    try {
      // One after the other: nine photos decoded at once take the memory of a small phone.
      pictures.push(await keep(file, compress))
    } catch (error) {
      problem = error
    }
  }
  if (problem && !pictures.length) throw problem
  return pictures
}

/**
 * Cameras call each picture the same. The server's list tells by its name whether one has arrived whose answer got lost.
 */
const uniqueName = (name: string) =>
  `${name}-${Date.now().toString(36)}${Math.random().toString(36).slice(2, 5)}`

async function keep(file: File, compress: boolean): Promise<LocalFile> {
  if (!file.size) throw failure('unavailable')
  const smaller = compress ? await scaleDown(file) : null
  const [, name = '', ending = ''] = /^(.*?)(\.\w+)?$/.exec(file.name || 'picture.jpg')!
  return create(smaller ?? file, uniqueName(name) + (smaller ? '.jpg' : ending), { keep: true })
}

/** The file input. The promise always settles, also where the browser doesn't tell that the user backed out. */
function choose(from: PickOptions['from'], several: boolean): Promise<File[]> {
  // The browser opens it only shortly after a tap, and wouldn't tell that it didn't.
  if (navigator.userActivation?.isActive === false) throw failure('unavailable')
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = 'image/*'
    input.multiple = several
    input.hidden = true
    if (from === 'camera') input.setAttribute('capture', 'environment')
    // Safari drops the choice of an input that isn't in the document.
    document.body.append(input)

    let timer: ReturnType<typeof setTimeout> | undefined
    const settle = () => {
      clearTimeout(timer)
      removeEventListener('focus', wait)
      input.remove()
      resolve([...(input.files ?? [])])
    }
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(settle, 1000)
    }
    input.addEventListener('change', settle)
    if ('oncancel' in input) input.addEventListener('cancel', settle)
    else addEventListener('focus', wait)
    input.click()
  })
}

/**
 * Null when it is of a kind that the browser can't draw. A small picture is drawn anew too: the file of the camera tells
 * where it was taken.
 */
async function scaleDown(file: File): Promise<Blob | null> {
  const picture = await createImageBitmap(file).catch(() => null)
  if (!picture) return null
  const { width, height } = picture
  const scale = Math.min(
    1,
    Math.max(longestSide / Math.max(width, height), shortestSide / Math.min(width, height)),
    Math.sqrt(mostPixels / (width * height)),
  )
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d')
  if (!context) return null
  // JPEG has no transparency: without a ground a drawing would stand on black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', jpegQuality))
}
