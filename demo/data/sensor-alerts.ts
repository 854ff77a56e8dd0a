/*
 * Turns a fixed table of readings into alerts for one company, tying each row to the first
 * equipment whose name matches its pattern. The list is built afresh at each call, so changes to a
 * returned alert aren't kept.
 */
import { daysAgo } from './clock'
import type { Company } from './records'

type Row = [
  level: string,
  status: string,
  tag: RegExp,
  sensor: string,
  unit: string,
  value: number,
  limit: number,
]

/**
 * A limit can be an upper or a lower one: 92 °C lies above 85, while an oil pressure of 0 lies
 * below 0.4.
 */
const rows: Row[] = [
  ['critical', 'open', /起重机/, '电机温度', '°C', 92, 85],
  ['warning', 'acknowledged', /起重机/, '钢丝绳张力', 'kN', 61, 58],
  ['urgent', 'open', /空压机|正面吊/, '油压', 'MPa', 0, 0.4],
  ['info', 'resolved', /电梯|起重机/, '振动', 'mm/s', 4.6, 4.5],
]

/** What sensors have reported: a level and a state each. */
export const sensorAlerts = ({ equipment, people }: Company) =>
  rows.map(([alert_level, status, tag, sensor_name, sensor_unit, trigger_value, threshold_value], index) => {
    // Each pattern needs at least one match, and two rows may meet the same machine. The row
    // number in the sensor's id keeps those apart.
    const target = equipment.find((one) => tag.test(one.name!))!
    return {
      alert_id: `SA-${String(index + 1).padStart(4, '0')}`,
      alert_level,
      status,
      equipment_id: target.equipment_id,
      equipment_name: target.name!,
      equipment_name_i18n: target.name_i18n,
      sensor_id: `SN-${target.equipment_id.slice(3)}-${index + 1}`,
      sensor_name,
      sensor_type: sensor_name,
      sensor_unit,
      trigger_value,
      threshold_value,
      message: `${sensor_name} ${trigger_value} ${sensor_unit}，限值 ${threshold_value} ${sensor_unit}`,
      created_at: daysAgo(index + 0.4),
      ...(status !== 'open' && {
        acknowledged_at: daysAgo(index + 0.3),
        acknowledged_by: people[2]!.display_name,
        acknowledged_notes: '已降低负荷，安排今晚停机检查。',
      }),
    }
  })
