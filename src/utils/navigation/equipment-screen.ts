/** The way back to the equipment screen from what it leads to. */
import * as pages from '@/platform/screens/pages'
import type { Routes } from '@/types'

export type ViewMode = NonNullable<Routes['equipment']['viewMode']>

const viewModes: readonly string[] = ['grid', 'map', 'floorplan'] satisfies ViewMode[]

export function readViewMode(text = ''): ViewMode {
  const mode = text.trim().toLowerCase()
  return viewModes.includes(mode) ? (mode as ViewMode) : 'grid'
}

/** In the place of the current screen, with the equipment open. */
export async function returnToEquipment(viewMode: ViewMode, equipment_id: string): Promise<void> {
  const query = { viewMode, ...(equipment_id && { equipment_id }) }
  await pages.redirect('equipment', query).catch(() => pages.replaceAll('equipment', query))
}
