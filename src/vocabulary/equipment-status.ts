/** The states of an equipment: codes, Chinese words and their short forms arrive side by side. */
import type { Labels } from './label'
import type { Tone } from './tone'
import { asText, word, type Spellings } from './word'

/** As the equipment form offers and stores them. */
export const equipmentStatuses = [
  { value: 'RUNNING', key: 'equipment.statusRunning' },
  { value: 'IDLE', key: 'equipment.statusIdle' },
  { value: 'MAINTENANCE', key: 'equipment.statusMaintenance' },
  { value: 'FAULT', key: 'equipment.statusFault' },
  { value: 'STOPPED', key: 'equipment.statusStopped' },
  { value: 'RESERVED', key: 'equipment.statusReserved' },
] as const

export type EquipmentClass = 'running' | 'fault' | 'maintenance' | 'idle' | 'stopped' | 'reserved'

const spellings: Spellings = {
  running: ['RUNNING', '运行中', '运行'],
  fault: ['FAULT', '故障'],
  maintenance: ['MAINTENANCE', '维护中', '维护'],
  idle: ['IDLE', '待机'],
  stopped: ['STOPPED', 'STOP', '停机', '离线'],
  reserved: ['RESERVED', '预留'],
}
const classOf = (raw: unknown, unknown: EquipmentClass) =>
  word(asText(raw).toUpperCase(), spellings, {
    trim: true,
    other: { word: unknown },
    empty: 'idle',
  }) as EquipmentClass

/** The equipment map and the quick repair: an unknown word is stopped. */
export const equipmentClass = (raw: unknown) => classOf(raw, 'stopped')

/** The equipment popup: an unknown word is idle. */
export const popupEquipmentClass = (raw: unknown) => classOf(raw, 'idle')

/** The popup's tag, by `popupEquipmentClass`. */
export const popupEquipmentLabels: Labels = {
  running: { key: 'equipment.statusRunning', tone: 'success' },
  fault: { key: 'equipment.statusFault', tone: 'danger' },
  maintenance: { key: 'equipment.statusMaintenance', tone: 'warning' },
  idle: { key: 'equipment.statusIdle', tone: 'info' },
  stopped: { key: 'equipment.statusStopped', tone: 'stopped' },
  reserved: { key: 'equipment.statusReserved', tone: 'neutral' },
}

/** The quick repair's tag, by `equipmentClass`; its words are Chinese in every language. */
export const repairEquipmentLabels: Labels = {
  running: { text: '运行中', tone: 'success' },
  fault: { text: '故障', tone: 'danger' },
  maintenance: { text: '维护中', tone: 'warning' },
  idle: { text: '待机', tone: 'neutral' },
  stopped: { text: '停机', tone: 'stopped' },
  reserved: { text: '预留', tone: 'neutral' },
}

/** Dots and card edges of the equipment map. */
export const equipmentDotTones: Readonly<Record<EquipmentClass, Tone>> = {
  running: 'success',
  fault: 'danger',
  maintenance: 'amber',
  idle: 'info',
  stopped: 'pale',
  reserved: 'pale',
}

/** Markers on the map: an unknown word is blue, and "stop" is unknown here. */
export const markerTone = (raw: unknown): Tone =>
  word(
    raw,
    {
      success: ['running', '运行', '运行中'],
      danger: ['fault', '故障'],
      warning: ['maintenance', '维护', '维护中'],
      info: ['idle', '待机'],
      pale: ['reserved', '预留'],
      neutral: ['stopped', '停机', '离线'],
    },
    { anyCase: true, other: { word: 'info' }, empty: 'info' },
  ) as Tone

/** The equipment count stores and sends the Chinese words; in the order in which they are offered. */
export const countStatuses = [
  { value: '运行', key: 'inventory.statusRunning' },
  { value: '停机', key: 'inventory.statusStopped' },
  { value: '维护', key: 'inventory.statusMaintenance' },
  { value: '故障', key: 'inventory.statusFault' },
  { value: '待机', key: 'inventory.statusIdle' },
  { value: '预留', key: 'inventory.statusReserved' },
] as const

const countSpellings: Spellings = {
  运行: ['运行', 'running'],
  停机: ['停机', 'stopped', 'stop'],
  维护: ['维护', 'maintenance', 'maintain'],
  故障: ['故障', 'fault', 'error'],
  待机: ['待机', 'idle'],
  预留: ['预留', 'reserved', 'reserve'],
}
export function countStatus(raw: unknown): string {
  const sent = asText(raw, true)
  return word(sent, countSpellings, { anyCase: true })
}

/** Generated children are sent the text that is shown. */
export const generatedStatuses = [
  'equipmentForm.generateStatusRunning',
  'equipmentForm.generateStatusIdle',
  'equipmentForm.generateStatusMaintenance',
  'equipmentForm.generateStatusStopped',
  'equipmentForm.generateStatusFault',
  'equipmentForm.generateStatusReserved',
] as const
