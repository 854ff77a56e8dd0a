/** Scans codes with the camera, in a full view of its own. */
import { shallowRef } from 'vue'
import { asFailure, failure } from '../failures'
import { onHide } from '../screens/lifecycle'
import { coverWithFullView } from '../screens/pages'

/** The scanner's full view, while it is open. Drawn by `app/overlays`. */
interface Scanner {
  /** Shows the camera in the element and looks for codes. */
  watch(video: HTMLVideoElement): Promise<void>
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
      async watch(video) {
        try {
          stream = await openCamera()
          if (closed.signal.aborted) return stopCamera(stream)
          video.srcObject = stream
          const [codes] = await Promise.all([loadDetector(), video.play()])
          while (!closed.signal.aborted) {
            const [code] = await codes.detect(video)
            if (code?.rawValue) return resolve(code.rawValue)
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

const openCamera = () =>
  navigator.mediaDevices.getUserMedia({
    audio: false,
    video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } },
  })

const stopCamera = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop())

const loadDetector = async () => (await import('./code-detector')).detector('qr_code')
