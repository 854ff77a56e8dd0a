/*
 * Drives `useEquipmentDeletion` with the API, the permissions and the dialog replaced by mocks.
 * The default dialog runs the work it is given at once, so one `remove` call goes from question to
 * outcome. Each test overrides the replies, then checks the dialog, the toast or `done`.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { shownToast } from '@/platform/messages/toast'
import { deleteEquipment, getEquipment } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import type { ConfirmOptions } from '../asking/confirm'
import { useEquipmentDeletion } from './delete-equipment'

/**
 * Mock factories are hoisted above ordinary declarations, so this function has to be hoisted with
 * them.
 */
const confirm = vi.hoisted(() => vi.fn())
vi.mock('../asking/confirm', () => ({ confirm }))
vi.mock('@/utils/api', () => ({ deleteEquipment: vi.fn(), getEquipment: vi.fn() }))
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))
// Texts are shown as their keys.
vi.mock('@/utils/i18n', () => ({ translate: (key: string) => key, getCurrentLocale: () => 'en' }))

beforeEach(() => {
  // Also drops implementations, so the defaults below must be set after it.
  vi.resetAllMocks()
  shownToast.value = null
  confirm.mockImplementation(async ({ run }: ConfirmOptions) => {
    await run?.('')
    return ''
  })
  vi.mocked(deleteEquipment).mockResolvedValue(undefined as never)
  vi.mocked(getEquipment).mockResolvedValue(crane)
})

const crane = { equipment_id: 'EQ-1', name: 'Crane' }
const refuse = (status: number, detail?: unknown) =>
  vi.mocked(deleteEquipment).mockRejectedValue(new RequestError('own words', status, detail))

it('deletes after a yes only, and then tells the host', async () => {
  const done = vi.fn()
  const { remove } = useEquipmentDeletion({ done })
  // Applies to the first question only: it never calls `run`, so no delete starts. The second
  // question gets the default.
  confirm.mockResolvedValueOnce(false)
  await remove(crane)
  expect(deleteEquipment).not.toHaveBeenCalled()
  await remove(crane)
  expect(deleteEquipment).toHaveBeenCalledWith('EQ-1')
  expect(done).toHaveBeenCalledWith(crane)
})

it('tells what stands in the way', async () => {
  const done = vi.fn()
  const { remove } = useEquipmentDeletion({ done })
  const references = [{ type: 'work_orders', count: 3 }, { type: 'odd' }]
  // The odd entry has an unknown type and no count, so its line shows the raw type and 0.
  refuse(409, { detail: { references } })
  await remove(crane)
  const lines = '• equipment.delete.refWorkOrders: 3\n• odd: 0'
  // The last call, because the question itself went through `confirm` before.
  expect(confirm).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: `equipment.delete.blockedHint\n\n${lines}`, cancel: false }),
  )
  refuse(403)
  await remove(crane)
  expect(shownToast.value?.text).toBe('equipment.noDeletePermission')
  refuse(500)
  await remove(crane)
  expect(shownToast.value?.text).toBe('own words')
  expect(done).not.toHaveBeenCalled()
})

it('is done when the equipment is gone, whatever became of the reply', async () => {
  const done = vi.fn()
  const { remove } = useEquipmentDeletion({ done })
  vi.mocked(deleteEquipment).mockRejectedValue(new Error('no reply'))
  await remove(crane)
  expect(done).not.toHaveBeenCalled()
  // A 404 on reading counts as proof that the delete took effect.
  vi.mocked(getEquipment).mockRejectedValue(Object.assign(new Error('none'), { status: 404 }))
  await remove(crane)
  expect(done).toHaveBeenCalledOnce()
  // Two removals but one delete: the second is settled by reading, not by sending it again.
  expect(deleteEquipment).toHaveBeenCalledOnce()
})
