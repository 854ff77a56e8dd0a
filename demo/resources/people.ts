/*
 * Answers the lookups of people, departments and customers that forms need, and lets a person
 * change the password. The lookups read the company that the session has put into ask.var.
 * Passwords are different: they are in one map of the world by username, so a change holds for
 * every company the person works for.
 */
import { Hono } from 'hono'
import { certificatesOf } from '../data/certificates'
import { isOnDuty, type Department, type Person } from '../data/people'
import { customersOf } from '../data/signatures'
import { find, need, readBody, Refusal, textOf, type Env } from '../http'
import type { World } from '../world'
import type { Company } from '../data/records'

/**
 * The id may come straight from a request body, so textOf turns it into text before the
 * comparison.
 */
export const personOf = ({ people }: Company, id: unknown) => find(people, 'user_id', textOf(id), '用户')

/** A person as pickers show them. */
export const userOption = ({ departments }: Company, person: Person) => {
  // Fields are picked by name, so whatever else a person's record holds stays out of the pickers.
  const { user_id, username, name, display_name, department_id, role } = person
  // A person whose department is not in the list gets an empty department name; the lookup does
  // not fail.
  const department_name = departments.find((one) => one.department_id === department_id)?.name ?? ''
  return {
    user_id,
    username,
    name,
    display_name,
    department_id,
    department_name,
    role,
    is_on_duty: isOnDuty(person),
  }
}

export const users = (world: World) =>
  new Hono<Env>()
    .get('/options', (ask) =>
      ask.json({ items: ask.var.company.people.map((one) => userOption(ask.var.company, one)) }),
    )
    .get('/:id/certifications', (ask) => {
      const { user_id } = personOf(ask.var.company, ask.req.param('id'))
      // Whoever gives out work has to know who is qualified.
      if (user_id !== ask.var.person.user_id) need(ask, 'workorder:assign')
      return ask.json({ items: certificatesOf(user_id) })
    })
    .post('/change-password', async (ask) => {
      const { old_password, new_password } = await readBody(ask)
      const { username } = ask.var.person
      // The current password is checked before the new one, so a wrong one answers 400 even if the
      // new one is also too short.
      if (world.passwords.get(username) !== old_password) {
        throw new Refusal(400, 'user.wrong_password', '当前密码不正确')
      }
      // "12345" is refused and "123456" passes. The type check comes first because an array also
      // has a length.
      if (typeof new_password !== 'string' || new_password.length < 6) {
        throw new Refusal(422, 'user.password_too_short', '新密码至少 6 位')
      }
      world.passwords.set(username, new_password)
      return ask.json({ success: true })
    })

interface DepartmentNode extends Department {
  children: DepartmentNode[]
}

/**
 * Each call picks the children of one parent from the full list and calls itself for each of them,
 * until a department has none. Starting from null gives the roots. A department whose parent_id
 * names no existing department appears nowhere in the tree.
 */
const treeOf = (all: Department[], parent: string | null): DepartmentNode[] =>
  all
    .filter((one) => one.parent_id === parent)
    .map((one) => ({ ...one, children: treeOf(all, one.department_id) }))

export const departments = () =>
  new Hono<Env>()
    .get('/tree', (ask) => ask.json(treeOf(ask.var.company.departments, null)))
    .get('/options', (ask) => ask.json({ items: ask.var.company.departments }))

export const customers = () =>
  new Hono<Env>().get('/options', (ask) =>
    ask.json({
      items: customersOf(ask.var.company),
    }),
  )
