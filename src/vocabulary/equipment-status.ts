/** The states of an equipment: codes, Chinese words and their short forms arrive side by side. */
import { vocabulary } from './vocabulary'
import { loose, lower, trimmed } from './word'

/** As the equipment form offers and stores them. */
export const formEquipmentStatus = vocabulary({
  RUNNING: { key: 'equipment.statusRunning', tone: 'success' },
  IDLE: { key: 'equipment.statusIdle', tone: 'info' },
  MAINTENANCE: { key: 'equipment.statusMaintenance', tone: 'warning' },
  FAULT: { key: 'equipment.statusFault', tone: 'danger' },
  STOPPED: { key: 'equipment.statusStopped', tone: 'stopped' },
  RESERVED: { key: 'equipment.statusReserved' },
})

const running = { key: 'equipment.statusRunning', sent: ['运行中', '运行'] }
const fault = { key: 'equipment.statusFault', sent: ['故障'] }
const maintenance = { key: 'equipment.statusMaintenance', sent: ['维护中', '维护'] }
const idle = { key: 'equipment.statusIdle', sent: ['待机'] }
const stopped = { key: 'equipment.statusStopped', sent: ['stop', '停机', '离线'] }
const reserved = { key: 'equipment.statusReserved', sent: ['预留'] }

/** The equipment popup: an unknown word is idle. */
export const popupEquipment = vocabulary(
  {
    running: { ...running, tone: 'success' },
    fault: { ...fault, tone: 'danger' },
    maintenance: { ...maintenance, tone: 'warning' },
    idle: { ...idle, tone: 'info' },
    stopped: { ...stopped, tone: 'stopped' },
    reserved: { ...reserved, tone: 'neutral' },
  },
  { form: loose, fallback: 'idle' },
)

/** The quick repair: an unknown word is stopped. */
export const repairEquipment = vocabulary(
  {
    running: { ...running, tone: 'success' },
    fault: { ...fault, tone: 'danger' },
    maintenance: { ...maintenance, tone: 'warning' },
    idle: { ...idle, tone: 'neutral' },
    stopped: { ...stopped, tone: 'stopped' },
    reserved: { ...reserved, tone: 'neutral' },
  },
  { form: loose, fallback: 'stopped', empty: 'idle' },
)

const mapWords = {
  running: { ...running, tone: 'success' },
  fault: { ...fault, tone: 'danger' },
  maintenance: { ...maintenance, tone: 'amber' },
  idle: { ...idle, tone: 'info' },
  stopped: { ...stopped, tone: 'pale' },
  reserved: { ...reserved, tone: 'pale' },
} as const

/** Dots and card edges of the equipment map: an unknown word is stopped. */
export const mapEquipment = vocabulary(mapWords, { form: loose, fallback: 'stopped', empty: 'idle' })

const mapTexts = vocabulary(mapWords, { form: loose })
/** What stands beside them. An unknown word is shown as it came: that equipment may well be running. */
export const mapStatusText = (status: unknown): string => mapTexts.tag(status).text

/** Markers on the map: an unknown word is blue, and "stop" is unknown here. */
export const markerEquipment = vocabulary(
  {
    running: { ...running, tone: 'success' },
    fault: { ...fault, tone: 'danger' },
    maintenance: { ...maintenance, tone: 'warning' },
    idle: { ...idle, tone: 'info' },
    stopped: { ...stopped, tone: 'neutral', sent: ['停机', '离线'] },
    reserved: { ...reserved, tone: 'pale' },
  },
  { form: lower, others: 'info' },
)

/** The equipment count stores and sends the Chinese words; in the order in which they are offered. */
export const countStatus = vocabulary(
  {
    运行: { key: 'inventory.statusRunning', sent: ['running'] },
    停机: { key: 'inventory.statusStopped', sent: ['stopped', 'stop'] },
    维护: { key: 'inventory.statusMaintenance', sent: ['maintenance', 'maintain'] },
    故障: { key: 'inventory.statusFault', sent: ['fault', 'error'] },
    待机: { key: 'inventory.statusIdle', sent: ['idle'] },
    预留: { key: 'inventory.statusReserved', sent: ['reserved', 'reserve'] },
  },
  { form: loose, other: trimmed },
)

/** Of a component that is to be made: the running one comes first. */
export const generatedStatus = vocabulary({
  RUNNING: { key: 'equipmentForm.generateStatusRunning' },
  IDLE: { key: 'equipmentForm.generateStatusIdle' },
  MAINTENANCE: { key: 'equipmentForm.generateStatusMaintenance' },
  STOPPED: { key: 'equipmentForm.generateStatusStopped' },
  FAULT: { key: 'equipmentForm.generateStatusFault' },
  RESERVED: { key: 'equipmentForm.generateStatusReserved' },
})
