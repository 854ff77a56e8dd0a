/** The rounds that the port made for its largest customer half a year ago: 500 inspections within thirty days. */
import { daysAgo } from './clock'
import { laborLine } from './order-records'
import { createOrder, inspections, nextOrderId } from './orders'
import type { Random } from './random'
import type { Company } from './records'

const [first, days, amount] = [182, 30, 500]

export function addRounds(company: Company, random: Random) {
  const { equipment, orders, people, customers, costs, series } = company
  const targets = equipment.filter((one) => one.customer_name === customers[0])
  // The capturing group makes `split` keep the four digits, so the number can be counted up from a
  // single call of `nextOrderId`.
  const [prefix, number] = nextOrderId(series, orders).split(/(\d{4})$/) as [string, string]
  for (let index = 0; index < amount; index++) {
    const id = prefix + String(Number(number) + index).padStart(4, '0')
    // Orders are spread evenly, each in the middle of its slot of 0.06 days: the first is 182.03
    // days old, the last 211.97.
    const age = first + ((index + 0.5) * days) / amount
    const [target, assignee] = [targets[index % targets.length]!, people[index % people.length]!]
    const plan = { id, task: inspections[1]!, target, age: age + 0.1, status: 'completed', assignee }
    // Work starts 0.05 days, or 72 minutes, before it is completed, and the plan's age lies as
    // long before that.
    const order = {
      ...createOrder(company, random, plan),
      started_at: daysAgo(age + 0.05),
      completed_at: daysAgo(age),
    }
    orders.push(order)
    costs.set(id, [laborLine(order)])
  }
}
