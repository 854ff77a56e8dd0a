import { asFailure, failure } from '../failures'

/** Resolves only when the text is copied. */
export async function copy(text: string): Promise<void> {
  if (!navigator.clipboard) throw failure('unsupported')
  try {
    await navigator.clipboard.writeText(text)
  } catch (error) {
    throw asFailure(error)
  }
}
