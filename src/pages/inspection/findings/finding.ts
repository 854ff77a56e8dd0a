/** Problems that the checklist doesn't ask for: as they are entered, sent and listed. */
import { isLocal } from '@/platform/device/files'
import type { OfflineRequest } from '@/types'
import { translate as t } from '@/utils/i18n'
import { readList } from '@/utils/server/replies'

export const mostPhotos = 5

export interface NewFinding {
  description: string
  severity: string
  /** In the words of the user's language; '' without one. */
  category: string
  photos: string[]
  /** The server opens a repair order for it. */
  createWorkOrder: boolean
}

export interface Finding {
  finding_id: string
  description?: string
  severity?: string
  category?: string
  photo_urls?: string[]
  linked_work_order_id?: string | null
  discovered_at?: string
  created_at?: string
  /** When it was recorded, by this phone's clock. */
  localTime?: string
  /** It waits on this phone. */
  offline?: boolean
}

export const emptyFinding = (): NewFinding => ({
  description: '',
  severity: 'moderate',
  category: '',
  photos: [],
  createWorkOrder: false,
})

/** Something would be lost without it. */
export const isStarted = ({ description, photos }: NewFinding): boolean =>
  description !== '' || photos.length > 0

/** What the server gets. Photos that are still on this phone go out before it, and their addresses come in then. */
export const findingBody = (finding: NewFinding, equipmentId?: string) => ({
  description: finding.description,
  severity: finding.severity,
  category: finding.category || t('inspection.uncategorized'),
  photo_urls: finding.photos.filter((photo) => !isLocal(photo)),
  equipment_id: equipmentId || undefined,
  create_work_order: finding.createWorkOrder,
})

export const photosToSend = ({ photos }: NewFinding) =>
  photos.filter(isLocal).map((file) => ({ file, kind: 'finding' as const, field: 'photo_urls' }))

/** A queued finding as the list shows it. */
export const waitingFinding = (
  { id, timestamp, metadata }: OfflineRequest,
  body: Record<string, unknown>,
): Finding => ({
  ...body,
  finding_id: `offline_${id}`,
  photo_urls: [...readList<string>(body.photo_urls), ...(metadata.files ?? []).map(({ file }) => file)],
  localTime: new Date(timestamp).toISOString(),
  offline: true,
})
