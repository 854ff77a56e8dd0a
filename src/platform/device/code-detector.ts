/** Finds QR and bar codes in pictures. */

const barCodes = [
  'ean_13',
  'ean_8',
  'upc_a',
  'upc_e',
  'codabar',
  'code_128',
  'code_39',
  'code_93',
  'itf',
] as const

/** Loaded with the first code: the decoder is large. Its program comes from this app, not from a foreign host. */
export async function detector(...squareCodes: ('qr_code' | 'data_matrix' | 'pdf417')[]) {
  const [{ BarcodeDetector, prepareZXingModule }, { default: program }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  prepareZXingModule({ overrides: { locateFile: () => program } })
  return new BarcodeDetector({ formats: [...squareCodes, ...barCodes] })
}
