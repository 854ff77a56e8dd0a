/** QR and bar codes. */
import { encode } from 'uqr'
import type { LocalFile } from '@/types'
import { detector } from './code-detector'
import { asFailure } from '../failures'
import { blobOf } from '../storage/file-addresses'

export { scan } from './scanner'

/** The text of the code in a picture, '' when there is none. Rejects when the picture can't be read. */
export async function readCode(image: LocalFile): Promise<string> {
  try {
    const [codes, data] = await Promise.all([detector('qr_code', 'data_matrix', 'pdf417'), blobOf(image)])
    const [code] = await codes.detect(data)
    return code?.rawValue ?? ''
  } catch (error) {
    throw asFailure(error)
  }
}

/** Rows of dark (true) and light modules, without a margin. */
export function qrMatrix(bytes: Uint8Array): boolean[][] {
  return encode([...bytes], { ecc: 'M', border: 0 }).data
}
