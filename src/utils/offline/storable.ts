import { writeLog } from '../log'

/** A copy that can be stored as JSON. What can't be written is left out, the rest survives. */
export function cleanDataForStorage<T>(value: T, above: readonly unknown[] = []): T {
  if (typeof value !== 'object' || value === null) return value
  try {
    return JSON.parse(JSON.stringify(value)) as T
  } catch (error) {
    writeLog('error', 'utils/offline-storage', '[OfflineStorage] 数据清理失败:', error)
    return salvage(value, above) as T
  }
}

/** `above` holds what leads to the value: going back to it would never end. */
function salvage(value: object, above: readonly unknown[]): unknown {
  if (above.includes(value)) return undefined
  const inside = [...above, value]
  if (Array.isArray(value)) return value.map((each) => cleanDataForStorage<unknown>(each, inside))
  const fields = Object.entries(value).flatMap(([name, field]) => {
    try {
      const text = JSON.stringify(field)
      return text === undefined ? [] : [[name, JSON.parse(text)]]
    } catch {
      return Array.isArray(field) ? [[name, salvage(field, inside)]] : []
    }
  })
  return Object.fromEntries(fields)
}
