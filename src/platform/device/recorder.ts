/** A voice recording: WAV, 16 kHz, mono. */
import type { LocalFile } from '@/types'
import { asFailure, failure } from '../failures'
import { create } from './files'

const sampleRate = 16_000

interface Recording {
  recorder: MediaRecorder
  parts: Blob[]
  /** Also when the device ends the recording, for instance for a call. */
  ended: Promise<unknown>
}

/** Counts the presses: a `stop` ends a `start` that still waits for the permission. */
let press = 0
let recording: Recording | null = null

export async function start(): Promise<void> {
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === 'undefined')
    throw failure('unsupported')
  // Taken before the wait: a later `start` or `stop` raises `press`, and the comparison below then
  // ends this one.
  const own = ++press
  release()
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } }).catch((error) => {
    throw asFailure(error)
  })
  // The microphone was granted too late. Its tracks must be stopped here, since `recording` never
  // held them for `release` to find.
  if (own !== press) {
    stream.getTracks().forEach((track) => track.stop())
    return
  }
  const recorder = new MediaRecorder(stream)
  const parts: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))
  // Listened for before the start, so `stop` can await it even if the device ended the recording
  // long ago.
  const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve, { once: true }))
  recorder.start()
  recording = { recorder, parts, ended }
}

/**
 * Frees the microphone; harmless without a recording. The last sound arrives only afterwards, so
 * `stop` keeps its own reference first.
 */
function release(): void {
  if (recording?.recorder.state === 'recording') recording.recorder.stop()
  recording?.recorder.stream.getTracks().forEach((track) => track.stop())
  recording = null
}

/** '' when nothing was recorded. */
export async function stop(): Promise<LocalFile | ''> {
  press += 1
  const last = recording
  if (!last) return ''
  release()
  // The recorder hands over its last data before its stop event, so `parts` is complete only now.
  await last.ended
  const sound = await new Blob(last.parts).arrayBuffer()
  if (!sound.byteLength) return ''
  // Never rendered: decoding resamples to the rate of its context, which makes the sound 16 kHz.
  const context = new OfflineAudioContext(1, 1, sampleRate)
  const decoded = await context.decodeAudioData(sound).catch((error) => {
    throw asFailure(error)
  })
  return create(wav(mono(decoded)), 'recording.wav')
}

/**
 * Averages the channels, so the sum stays in range: 0.5 and 1 give 0.25 + 0.5 = 0.75.
 */
function mono(sound: AudioBuffer): Float32Array {
  const mixed = new Float32Array(sound.length)
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    sound.getChannelData(channel).forEach((value, index) => (mixed[index]! += value / sound.numberOfChannels))
  }
  return mixed
}

/** 16 bits a sample, behind the 44 bytes that say so. */
export function wav(samples: Float32Array): Blob {
  const view = new DataView(new ArrayBuffer(44 + samples.length * 2))
  const text = (offset: number, value: string) =>
    [...value].forEach((sign, index) => view.setUint8(offset + index, sign.charCodeAt(0)))
  text(0, 'RIFF')
  // Counts what follows these first 8 bytes: 3 samples make 50 bytes in all, so 42.
  view.setUint32(4, view.byteLength - 8, true)
  text(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * 2, true)
  view.setUint16(32, 2, true)
  view.setUint16(34, 16, true)
  text(36, 'data')
  view.setUint32(40, samples.length * 2, true)
  samples.forEach((value, index) => {
    // Unbounded, a 2 would become 65534 and wrap around to -2 in 16 bits.
    const bounded = Math.max(-1, Math.min(1, value))
    view.setInt16(44 + index * 2, Math.round(bounded * 0x7fff), true)
  })
  return new Blob([view], { type: 'audio/wav' })
}
