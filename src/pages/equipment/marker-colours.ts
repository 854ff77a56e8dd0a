/** The colours of an equipment on map and floor plan, as names of the app's colours. */
import { mapEquipment, markerEquipment } from '@/vocabulary/equipment-status'

/** What is reserved is pale and has dark words. */
export const isPale = (status: unknown) => mapEquipment.read(status) === 'reserved'

export const markerColours = (status: unknown) => ({
  // White words need a dark ground.
  ground: `--tone-${markerEquipment.tag(status).tone}${isPale(status) ? '' : '-text'}`,
  text: isPale(status) ? '--tone-muted-text' : '--color-on-brand',
})
