import { ref } from 'vue'
import { isLocal } from '@/platform/device/files'
import type { LocalFile } from '@/types'
import { failureText } from '@/utils/server/failure'
import { photosText, uploadAll } from './photos'

interface FormPhotos {
  /** All that the form holds: addresses, and what still lies on this phone. */
  photos(): readonly string[]
  upload(file: LocalFile): Promise<string>
  /** The server has it, under this address. */
  replace(file: LocalFile, address: string): void
}

/** Photos that a form names by their addresses: they go out as soon as they are taken, and again before the form does. */
export function useFormPhotos({ photos, upload, replace }: FormPhotos) {
  const sending = ref<LocalFile[]>([])
  const end = (file: LocalFile) => (sending.value = sending.value.filter((one) => one !== file))

  return {
    /** What isn't among them has failed. */
    sending,
    /** Answers what is missing, '' when nothing is. */
    async send(): Promise<string> {
      const files = [...new Set(photos())].filter(isLocal)
      sending.value = files
      let problem: unknown
      const { failed } = await uploadAll(files, upload, {
        onDone(file, address) {
          replace(file, address)
          end(file)
        },
        onFailed(file, error) {
          problem = error
          end(file)
        },
      })
      if (!failed) return ''
      const reason = failureText(problem, '')
      return [photosText({ missing: failed }), reason].filter(Boolean).join(' · ')
    },
  }
}
