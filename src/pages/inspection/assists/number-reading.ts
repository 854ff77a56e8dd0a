/** What a photographed meter and a spoken note say. */
import { firstOf, isRecord } from '@/utils/server/replies'

/** A sign may be a word, as people say it, and thousands may be set apart. */
const numberIn =
  /(?<minus>[-−－]|(?:负|零下|minus|マイナス)\s*)?(?<digits>(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?)/i

/** The first number in a text, with its sign; '' without one. */
export function firstNumber(text: string): string {
  const { minus, digits } = numberIn.exec(text)?.groups ?? {}
  return digits ? `${minus ? '-' : ''}${digits.replaceAll(',', '')}` : ''
}

const joined = (list: unknown): string =>
  Array.isArray(list)
    ? list.map((each) => (isRecord(each) ? (each.words ?? each.text ?? '') : each)).join(' ')
    : ''

const generalText = (reply: unknown): string =>
  String(
    firstOf(reply, ['recognized_text', 'text'], 'filled') ||
      joined(firstOf(reply, ['words_result'], 'present')) ||
      joined(firstOf(reply, ['words'], 'present')) ||
      (firstOf(reply, ['result'], 'filled') ?? ''),
  )

export type RecognitionType = 'meter_reading' | 'text_general'

/** The recognised text. A measured 0 is one. */
export function extractOCRText(reply: unknown, type: RecognitionType): string {
  if (type === 'text_general') return generalText(reply)
  const value =
    firstOf(reply, ['recognized_value'], 'present') ?? firstOf(reply, ['recognized_text'], 'filled')
  return value === undefined ? firstNumber(generalText(reply)) : String(value)
}

const spoken = ['transcribed_text', 'recognized_text', 'text', 'transcript']

/** The transcription of a recording, '' without one. Throws for a reply that can't be read. */
export function extractSpokenText(sent: unknown): string {
  const reply: unknown = typeof sent === 'string' ? JSON.parse(sent) : sent
  const found = firstOf(reply, [...spoken, ...spoken.map((field) => `data.${field}`)], 'filled')
  const pieces = firstOf(reply, ['result'], 'present')
  if (!found) return Array.isArray(pieces) ? pieces.join('') : ''
  if (!isRecord(found)) return String(found)
  return String(firstOf(found, ['text', 'result', 'content'], 'filled') ?? JSON.stringify(found))
}

const formats: Record<string, string> = { aac: 'm4a', m4a: 'm4a' }

/** The recording's format as the server calls it, by the file's ending. */
export function audioFormat(path: string): string {
  const ending = /\.(\w+)$/.exec(path)?.[1]?.toLowerCase()
  return ending ? (formats[ending] ?? ending) : 'wav'
}
