/** Reads and draws PDF files. Loaded with the first one: the renderer is large. */
import { getDocument, GlobalWorkerOptions, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { read } from '@/platform/device/files'
import { roundUp, type PageSize } from './page-size'

export interface Drawing {
  canvas: HTMLCanvasElement
  /** Rejects when it was cancelled, too. */
  done: Promise<void>
  cancel(): void
}

export interface PdfFile {
  pages: PageSize[]
  /** `scale`: pixels for each point. */
  draw(page: number, scale: number): Drawing
  /** Drops what was kept to draw the page again. */
  forget(page: number): void
  close(): void
}

/**
 * What documents rely on without bringing it along: the character tables of Chinese, Japanese and Korean fonts, the
 * two fonts of symbols that no phone has, and the decoders of scanned pages. Files of the app, so there offline too.
 */
const parts = {
  ...import.meta.glob<string>(
    ['/node_modules/pdfjs-dist/cmaps/*.bcmap', '!/node_modules/pdfjs-dist/cmaps/*UTF{8,32}*'],
    { query: '?url', import: 'default', eager: true, exhaustive: true },
  ),
  ...import.meta.glob<string>(
    [
      '/node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb',
      '/node_modules/pdfjs-dist/wasm/{jbig2,openjpeg}.wasm',
    ],
    { query: '?url', import: 'default', eager: true, exhaustive: true },
  ),
}
const addresses = new Map(Object.entries(parts).map(([path, address]) => [path.split('/').at(-1), address]))

async function readPart(name: string): Promise<Uint8Array> {
  const address = addresses.get(name)
  if (!address) throw new Error(`${name} is no part of the app`)
  return read(address, 'bytes')
}

class CharacterTables {
  fetch = async ({ name }: { name: string }) => ({
    cMapData: await readPart(`${name}.bcmap`),
    isCompressed: true,
  })
}
class OtherParts {
  fetch = ({ filename }: { filename: string }) => readPart(filename)
}

export async function openPdf(data: Uint8Array): Promise<PdfFile> {
  const worker = new Worker(new URL('./pdf-worker.ts', import.meta.url), { type: 'module' })
  GlobalWorkerOptions.workerPort = worker
  const opening = getDocument({
    data,
    CMapReaderFactory: CharacterTables,
    StandardFontDataFactory: OtherParts,
    WasmFactory: OtherParts,
    useWorkerFetch: false,
    isEvalSupported: false,
    verbosity: 0,
  })
  const end = () => worker.terminate()
  const close = () => void opening.destroy().then(end, end)
  // The renderer itself would wait for ever for a worker that can't start.
  const noWorker = new Promise<never>((_, reject) => {
    worker.addEventListener('error', () => reject(new Error('The worker did not start')), { once: true })
  })
  try {
    const pages = await Promise.race([opening.promise.then(readPages), noWorker])
    return { ...pages, close }
  } catch (error) {
    close()
    throw error
  }
}

async function readPages(document: Awaited<ReturnType<typeof getDocument>['promise']>) {
  const pages = await Promise.all(
    Array.from({ length: document.numPages }, (_, index) => document.getPage(index + 1)),
  )
  return {
    pages: pages.map((page) => {
      const { width, height } = page.getViewport({ scale: 1 })
      return { width, height }
    }),
    draw: (page: number, scale: number) => draw(pages[page]!, scale),
    forget: (page: number) => void pages[page]!.cleanup(),
  }
}

function draw(page: PDFPageProxy, scale: number): Drawing {
  const viewport = page.getViewport({ scale })
  const canvas = document.createElement('canvas')
  canvas.width = roundUp(viewport.width)
  canvas.height = roundUp(viewport.height)
  const task = page.render({ canvas, viewport })
  return { canvas, done: task.promise, cancel: () => task.cancel() }
}
