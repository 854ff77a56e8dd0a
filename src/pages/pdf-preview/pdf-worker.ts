/** The renderer's other half: it reads the documents beside the app. */
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'
