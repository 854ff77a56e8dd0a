import { Hono } from 'hono'
import type { Department } from '../data/people'
import { readBody, Refusal, type Env } from '../http'
import type { World } from '../world'

export const users = (world: World) =>
  new Hono<Env>()
    .get('/options', (ask) =>
      ask.json({
        items: ask.var.company.people.map(({ user_id, username, display_name, department_id, role }) => {
          return { user_id, username, display_name, department_id, role }
        }),
      }),
    )
    .post('/change-password', async (ask) => {
      const { old_password, new_password } = await readBody(ask)
      const { username } = ask.var.person
      if (world.passwords.get(username) !== old_password) {
        throw new Refusal(400, 'user.wrong_password', '当前密码不正确')
      }
      if (typeof new_password !== 'string' || new_password.length < 6) {
        throw new Refusal(422, 'user.password_too_short', '新密码至少 6 位')
      }
      world.passwords.set(username, new_password)
      return ask.json({ success: true })
    })

interface DepartmentNode extends Department {
  children: DepartmentNode[]
}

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
      items: ask.var.company.customers.map((name, index) => ({ customer_id: `CUS-${index + 1}`, name })),
    }),
  )
