/** Scans codes with the camera, in a full view of its own. */
import type { DetectedBarcode } from 'barcode-detector/ponyfill'
import { shallowRef } from 'vue'
import { asFailure, failure } from '../failures'
import { onHide } from '../screens/lifecycle'
import { coverWithFullView } from '../screens/pages'

/** The scanner's full view, while it is open. Drawn by `app/overlays`. */
interface Scanner {
  /** Shows the camera in the element and looks for codes in the square frame. */
  watch(video: HTMLVideoElement, frame: Element): Promise<void>
  close(): void
}

export const openScanner = shallowRef<Scanner | null>(null)

const pause = 120

/** Scans with the camera: the code's text, null when the user backed out. */
export async function scan(): Promise<string | null> {
  if (!navigator.mediaDevices?.getUserMedia) throw failure('unsupported')
  // A second tap: the first one's scanner is on its way.
  if (openScanner.value) return null
  let stream: MediaStream | undefined
  const closed = new AbortController()
  const found = new Promise<string | null>((resolve, reject) => {
    const scanner: Scanner = {
      close: () => resolve(null),
      async watch(video, frame) {
        try {
          stream = await openCamera()
          if (closed.signal.aborted) return stopCamera(stream)
          video.srcObject = stream
          const [codes] = await Promise.all([loadDetector(), video.play()])
          while (!closed.signal.aborted) {
            const text = framed(await codes.detect(video), video, frame)
            if (text) return resolve(text)
            await new Promise((next) => setTimeout(next, pause))
          }
        } catch (error) {
          reject(asFailure(error))
        }
      },
    }
    openScanner.value = scanner
  })
  const close = () => openScanner.value?.close()
  const uncover = coverWithFullView(close)
  const stopListening = onHide(close)
  try {
    return await found
  } finally {
    closed.abort()
    if (stream) stopCamera(stream)
    stopListening()
    uncover()
    openScanner.value = null
  }
}

const middleOf = ({ x, y, width, height }: DOMRectReadOnly) => ({ x: x + width / 2, y: y + height / 2 })

/** The code whose middle is next to that of the frame; '' when none lies in it. */
function framed(codes: readonly DetectedBarcode[], video: HTMLVideoElement, frame: Element): string {
  const view = video.getBoundingClientRect()
  // The picture covers the view, and is cut off at its sides.
  const scale = Math.max(view.width / video.videoWidth, view.height / video.videoHeight)
  const wanted = middleOf(frame.getBoundingClientRect())
  const x = video.videoWidth / 2 + (wanted.x - middleOf(view).x) / scale
  const y = video.videoHeight / 2 + (wanted.y - middleOf(view).y) / scale
  let nearest = frame.clientWidth / 2 / scale
  let text = ''
  for (const { rawValue, boundingBox } of codes) {
    const code = middleOf(boundingBox)
    const away = Math.max(Math.abs(code.x - x), Math.abs(code.y - y))
    if (!rawValue || away > nearest) continue
    nearest = away
    text = rawValue
  }
  return text
}

const openCamera = () =>
  navigator.mediaDevices.getUserMedia({
    audio: false,
    video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } },
  })

const stopCamera = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop())

const loadDetector = async () => (await import('./code-detector')).detector('qr_code')
