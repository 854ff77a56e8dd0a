/*
 * Signs people in and out and ties each request to a session. Signing in checks name and password,
 * settles the company and only then hands out a token. Later requests send that token, and
 * requireSession puts token, person and company into ask.var, where the routes behind it read
 * them. Both ways settle the company by the same rule, companyOf.
 */
import { Hono } from 'hono'
import { createMiddleware } from 'hono/factory'
import { worksFor, type Person } from '../data/people'
import { readBody, Refusal, textOf, type Env } from '../http'
import type { World } from '../world'

/**
 * This id is treated as if no tenant had been chosen.
 */
const noTenant = 'TENANT-DEFAULT'

/** Requests without a chosen tenant go to the first that the person works for. */
function companyOf(world: World, person: Person, tenantId: string) {
  // The fallback relies on each person having at least one accessible tenant; an empty list would
  // throw here.
  const id = tenantId && tenantId !== noTenant ? tenantId : person.accessible_tenants[0]!.tenant_id
  const company = world.companies.get(id)
  // An unknown tenant and one that the person does not work for get the same refusal. The fallback
  // goes through this check too.
  if (!company || !worksFor(company.tenant)(person)) {
    throw new Refusal(403, 'tenant.forbidden', '无权访问该账套')
  }
  return company
}

export const requireSession = (world: World) =>
  createMiddleware<Env>(async (ask, next) => {
    // "Bearer abc" yields "abc". A missing header or another scheme yields an empty token, which
    // is then looked up like any other.
    const token = /^Bearer (.+)$/.exec(ask.req.header('Authorization') ?? '')?.[1] ?? ''
    const person = world.sessions.get(token)
    if (!person) throw new Refusal(401, 'auth.unauthorized', '登录已过期，请重新登录')
    ask.set('token', token)
    ask.set('person', person)
    ask.set('company', companyOf(world, person, ask.req.header('X-Tenant-ID') ?? ''))
    await next()
  })

/** Signing in, which needs no session. */
export function signIn(world: World) {
  const check = (username: unknown, password: unknown): Person => {
    const name = textOf(username)
    const person = world.people.find((one) => one.username === name)
    // An unknown name and a wrong password give the same answer. Without the type check, a person
    // with no stored password could sign in by sending none, since undefined equals undefined.
    if (!person || typeof password !== 'string' || world.passwords.get(name) !== password) {
      throw new Refusal(401, 'auth.invalid_credentials', '用户名或密码错误')
    }
    return person
  }

  return new Hono()
    .post('/verify-credentials', async (ask) => {
      const { username, password } = await readBody(ask)
      const { accessible_tenants } = check(username, password)
      return ask.json({ accessible_tenants, default_tenant_id: accessible_tenants[0]!.tenant_id })
    })
    .post('/login', async (ask) => {
      const { username, password } = await readBody(ask)
      const user = check(username, password)
      // The company is settled before world.signIn runs, so a forbidden tenant leaves no session
      // behind.
      const { tenant } = companyOf(world, user, ask.req.header('X-Tenant-ID') ?? '')
      return ask.json({ access_token: world.signIn(user), token_type: 'bearer', user, tenant })
    })
}

export const session = (world: World) =>
  new Hono<Env>()
    .get('/me', (ask) => ask.json(ask.var.person))
    .post('/session/heartbeat', (ask) => ask.json({ tracked: true }))
    .post('/logout', (ask) => {
      // Only the token of this request ends; other sessions of the same person go on.
      world.sessions.delete(ask.var.token)
      return ask.json({ success: true })
    })
