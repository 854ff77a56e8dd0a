/** Photos of equipment go to the server as soon as they are taken, one after another over the whole form. */
import { computed, reactive, ref } from 'vue'
import { toast } from '@/platform/messages/toast'
import type { LocalFile } from '@/types'
import { resolveFileUrl } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { uploadFile } from '@/utils/server/request'

async function send(file: LocalFile): Promise<string> {
  const reply = await uploadFile('/api/v1/upload/equipment-image', file)
  const address = typeof reply === 'string' ? reply.trim() : firstText(reply, ['url', 'data.url', 'path'])
  if (!address) throw new Error('no address')
  return resolveFileUrl(address)
}

export function usePictures() {
  const waiting = ref(0)
  /** By their field: a save would leave them behind. */
  const unsent = reactive<Record<string, LocalFile[]>>({})
  let last: Promise<unknown> = Promise.resolve()
  return {
    /** Some aren't there yet: a form that is saved now would lack them. */
    sending: computed(() => waiting.value > 0),
    unsent,
    async upload(file: LocalFile): Promise<string> {
      waiting.value += 1
      const own = last.then(() => send(file))
      last = own.catch(() => {})
      try {
        return await own
      } catch (error) {
        const reason = firstText(error, ['detail.message'])
        toast(reason || failureText(error, { server: true, fallback: t('equipmentForm.uploadFailed') })!)
        throw error
      } finally {
        waiting.value -= 1
      }
    },
  }
}
