/*
 * Scans a label whose text is percent-encoded and checks that the decoded code reaches both the
 * form and the server.
 */
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { scanCode } from '@/composables/asking/scan'
import { getEquipment } from '@/utils/api'
import { useCodeCheck } from './code-check'
import { emptyForm } from './record'

vi.mock('@/composables/asking/scan', () => ({ scanCode: vi.fn() }))
vi.mock('@/utils/api', () => ({ getEquipment: vi.fn() }))

it('knows an equipment by the label that the app has drawn for it', async () => {
  const form = ref(emptyForm())
  vi.mocked(scanCode).mockResolvedValue(encodeURIComponent('行车 7'))
  vi.mocked(getEquipment).mockImplementation(async (id) => {
    // Any other code is answered with 404, which would give "ok"; "dup" therefore proves that the
    // decoded code was asked for.
    if (id !== '行车 7') throw Object.assign(new Error('none'), { status: 404 })
    return { equipment_id: id }
  })
  const check = useCodeCheck(form, { isTop: () => true })
  await check.scan()
  expect([form.value.equipment_id, check.status.value]).toEqual(['行车 7', 'dup'])
})
