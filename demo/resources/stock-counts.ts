/*
 * Runs the stocktaking of equipment and of spare parts as two routers of the same shape. Each task
 * holds its lines; lists and summaries show totals worked out from them, and the lines themselves
 * are paged separately. Writes pass through openTask, which refuses completed tasks, and then
 * through functions of the data module. Completing a task therefore ends its editing.
 */
import { Hono } from 'hono'
import {
  completePartCount,
  equipmentCounts,
  partCounts,
  recordEquipment,
  recordQuantity,
  statusWords,
  type EquipmentCount,
  type PartCount,
} from '../data/stock-counts'
import { find, need, paged, readBody, Refusal, textOf, type Ask, type Env } from '../http'

const byResult = (lines: readonly { result: string }[], result: string) =>
  lines.filter((one) => one.result === result).length

/**
 * Everything that is neither pending nor not_counted has been counted: ten lines with three
 * pending and one not_counted give 6.
 */
const countedOf = (lines: readonly { result: string }[]) =>
  lines.length - byResult(lines, 'pending') - byResult(lines, 'not_counted')

/**
 * The lines are left out and summed up instead. Totals are worked out on each request, so they
 * can't drift from the lines.
 */
const equipmentTask = ({ lines, ...task }: EquipmentCount) => ({
  ...task,
  total_expected: lines.length,
  total_counted: countedOf(lines),
  total_matched: byResult(lines, 'matched'),
})

const partTask = ({ lines, ...task }: PartCount) => ({
  ...task,
  total_sku: lines.length,
  total_counted: countedOf(lines),
  total_surplus: byResult(lines, 'surplus'),
  total_deficit: byResult(lines, 'deficit'),
})

/**
 * A missing or empty status filters nothing out.
 */
const withStatus = <T extends { status: string }>(ask: Ask, tasks: T[]) => {
  const { status } = ask.req.query()
  return tasks.filter((one) => !status || one.status === status)
}

/**
 * Used directly for reading, where a completed task is still welcome; changes go through openTask.
 */
const taskOf = <T extends { inventory_id: string }>(ask: Ask, tasks: T[]) =>
  find(tasks, 'inventory_id', ask.req.param('id')!, '盘点任务')

/** What a completed count says stays as it is. */
function openTask<T extends { inventory_id: string; status: string }>(ask: Ask, tasks: T[]): T {
  const task = taskOf(ask, tasks)
  if (task.status === 'completed') {
    throw new Refusal(409, 'inventory.already_completed', '盘点任务已完成，不能再修改')
  }
  return task
}

/**
 * Searches the lines of one task only, so a line's id from another task isn't found.
 */
const lineOf = <T extends { id: string }>(ask: Ask, lines: T[]) =>
  find(lines, 'id', ask.req.param('line')!, '盘点明细')

/**
 * Missing values and empty text both become null, which the handlers read as not given.
 */
const optional = (value: unknown) => (value ? textOf(value) : null)

export const equipmentInventories = () =>
  new Hono<Env>()
    .use(async (ask, next) => {
      need(ask, 'equipment_inventory:view')
      await next()
    })
    .get('/', (ask) =>
      ask.json(paged(ask, withStatus(ask, equipmentCounts(ask.var.company)).map(equipmentTask))),
    )
    .get('/:id/items', (ask) => ask.json(paged(ask, taskOf(ask, equipmentCounts(ask.var.company)).lines)))
    .put('/:id/items/:line', async (ask) => {
      const { company } = ask.var
      const task = openTask(ask, equipmentCounts(company))
      const line = lineOf(ask, task.lines)
      const { actual_location_id, actual_status, remark } = await readBody(ask)
      const place = optional(actual_location_id)
      // Looked up only to refuse an unknown location. Place and status are both checked before
      // recordEquipment, so a refused request changes nothing.
      if (place) find(company.places, 'location_id', place, '位置')
      const status = optional(actual_status)
      // The values of statusWords are accepted here, not its keys.
      if (status && !Object.values(statusWords).includes(status)) {
        throw new Refusal(422, 'inventory.invalid_status', '设备状态不正确')
      }
      recordEquipment(company, line, { place, status, remark: optional(remark) })
      return ask.json(line)
    })
    .post('/:id/complete', (ask) => {
      need(ask, 'inventory:manage')
      const task = openTask(ask, equipmentCounts(ask.var.company))
      // Setting the status is all that completing does for equipment: lines still pending stay so,
      // and openTask refuses later edits.
      task.status = 'completed'
      return ask.json(equipmentTask(task))
    })

export const partInventories = () =>
  new Hono<Env>()
    .use(async (ask, next) => {
      need(ask, 'spare_part_inventory:view')
      await next()
    })
    .get('/', (ask) => ask.json(paged(ask, withStatus(ask, partCounts(ask.var.company)).map(partTask))))
    .get('/:id', (ask) => ask.json(partTask(taskOf(ask, partCounts(ask.var.company)))))
    .get('/:id/items', (ask) => ask.json(paged(ask, taskOf(ask, partCounts(ask.var.company)).lines)))
    .put('/:id/items/:line', async (ask) => {
      need(ask, 'spare_part_inventory:manage')
      // The task is checked before the line is looked up, so a completed task answers 409 even for
      // an unknown line.
      const line = lineOf(ask, openTask(ask, partCounts(ask.var.company)).lines)
      const { actual_quantity, remark } = await readBody(ask)
      // Zero is a valid count, for an empty shelf. The text "5" is refused, as nothing is
      // converted here.
      if (typeof actual_quantity !== 'number' || !(actual_quantity >= 0)) {
        throw new Refusal(422, 'inventory.invalid_quantity', '实盘数量不正确')
      }
      recordQuantity(line, actual_quantity, optional(remark))
      return ask.json(line)
    })
    .post('/:id/complete', (ask) => {
      need(ask, 'spare_part_inventory:manage')
      const task = openTask(ask, partCounts(ask.var.company))
      // Unlike the equipment route, this leaves the whole completion to the data module, and the
      // summary is made from the same task afterwards.
      completePartCount(ask.var.company, task)
      return ask.json(partTask(task))
    })
