/** The signed-in session: token, user and rights, sign-out, and the beat that tells the server it is in use. */
import { ref } from 'vue'
import * as bus from '@/platform/bus'
import * as http from '@/platform/network/http'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { toast } from '@/platform/messages/toast'
import type { User } from '@/types'
import { query } from './server/address'
import { getStoredUserId, isAtSignIn, storedUser, userIdIn } from './session/current-user'
import { statusOf } from './server/failure'
import { translate } from './i18n'
import { writeLog } from './log'
import { uploadFile } from './server/request'
import { isSuccess, sendSigned, type SendOptions } from './server/request-send'
import { buildApiUrl } from './session/server-address'
import { resolveRequestTenantId } from './session/owner'
import { forgetSession, sessionHeaders, storedToken } from './session/session-headers'
import { readJson } from './read-json'

const authTimeout = 8000
const beatEvery = 120_000
const firstBeatAfter = 3000

const log = (level: 'debug' | 'log' | 'warn' | 'error', ...parts: unknown[]) =>
  writeLog(level, 'utils/mobile-auth', ...parts)

let beats: ReturnType<typeof setInterval> | undefined
let firstBeat: ReturnType<typeof setTimeout> | undefined

/** The session that the server has let in since the app was started: a 403 to it is about the tenant. */
let admitted = ''

/** False when the phone has no room for it: nobody is signed in then. */
function setToken(token: string): boolean {
  admitted = token
  return store.set('kalvio_token', token)
}

/** Everybody who serves the user hears of another one, the realtime connection above all. */
function setUser(user: User): boolean {
  const isOther = userIdIn(user) !== getStoredUserId()
  const isKept = store.set('kalvio_user', JSON.stringify(user))
  if (isOther) bus.emit('ws-auth-changed')
  return isKept
}

/** Views that ask for a right follow its changes: a slow check brings them when home is open already. */
const rightsVersion = ref(0)
store.onChange('kalvio_permissions', () => (rightsVersion.value += 1))

function getPermissions(): string[] {
  void rightsVersion.value
  const list = readJson(store.get('kalvio_permissions'))
  return Array.isArray(list) ? list : []
}

function setPermissions(list?: string[] | null): boolean {
  const isKept = store.set('kalvio_permissions', JSON.stringify(list ?? []))
  rightsVersion.value += 1
  return isKept
}

/** No code asks for nothing and passes; an empty list passes only when all are wanted. */
function hasPermission(code?: string | readonly string[] | null, all = false): boolean {
  if (code === undefined || code === null || code === '') return true
  const owned = getPermissions()
  if (typeof code === 'string') return owned.includes(code)
  if (!Array.isArray(code)) return false
  const has = (each: string) => owned.includes(each)
  return all ? code.every(has) : code.some(has)
}

/** As `apiRequest`, but impatient (8000 ms unless told otherwise); a 401 to the current session signs out completely. */
async function request<T = unknown>(target: string, options: SendOptions = {}): Promise<T> {
  try {
    return await sendSigned<T>(target, { timeout: authTimeout, ...options }, leave)
  } catch (error) {
    log('error', '[Auth] 请求失败:', error)
    throw error
  }
}

/** The server has ended the session. */
function leave(): void {
  log('warn', '[Auth] 未授权，清除 token')
  logout()
  // On the sign-in screen itself, what was typed stays.
  if (pages.top() === 'login') return
  toast(translate('common.sessionExpired'))
  pages
    .replaceAll('login')
    .catch((error: unknown) => log('error', '[Auth] sign-in screen did not open:', error))
}

const get = <T = unknown>(path: string, params: object = {}): Promise<T> => {
  const pairs = query(params, { keepEmpty: true })
  return request<T>(path + (path.includes('?') ? pairs.replace('?', '&') : pairs))
}

const post = <T = unknown>(path: string, data?: unknown, header?: Record<string, string>): Promise<T> =>
  request<T>(path, { method: 'POST', data, header })

const put = <T = unknown>(path: string, data?: unknown): Promise<T> =>
  request<T>(path, { method: 'PUT', data })

/**
 * Whether the server still knows the stored session. Brings user and rights up to date. Only a refusal ends a session:
 * without a network, or while the server is down, it is 'unknown' and the stored user goes on.
 */
async function checkSession(): Promise<'valid' | 'over' | 'unknown'> {
  const token = storedToken()
  if (!token) return 'over'
  try {
    const user = await get<User | null>('/api/v1/auth/me')
    // Or the answer is about somebody who has left meanwhile.
    if (!userIdIn(user) || storedToken() !== token) return 'unknown'
    admitted = token
    setUser(user!)
    if (Array.isArray(user!.permissions)) setPermissions(user!.permissions)
    return 'valid'
  } catch (error) {
    log('error', '[Auth] 验证 token 失败:', error)
    const status = statusOf(error)
    if (status === 403 && storedToken() === token && (token !== admitted || isAtSignIn())) leave()
    return (status === 401 || status === 403) && !storedToken() ? 'over' : 'unknown'
  }
}

/** False when the user has to sign in again. */
const validateToken = async (): Promise<boolean> => (await checkSession()) !== 'over' && storedToken() !== ''

const notify = (path: string) => {
  const url = buildApiUrl(path)
  return http.request({ url, method: 'POST', headers: sessionHeaders(url), timeout: authTimeout })
}

/** Signs out here at once; the server is told, but not waited for. */
function logout(): void {
  if (storedToken()) notify('/api/v1/auth/logout').catch(() => {})
  stopSessionHeartbeat()
  forgetSession()
  bus.emit('ws-auth-changed')
  log('log', '[Auth] 已登出')
}

/** Only tells the server that the session is in use: whatever it answers changes nothing here. */
async function beat(): Promise<void> {
  if (!storedToken()) return
  try {
    const { status, body } = await notify('/api/v1/auth/session/heartbeat')
    if (status === 401) return
    const { tracked, reason } = (body ?? {}) as { tracked?: boolean; reason?: string }
    if (!isSuccess(status)) log('debug', '[Heartbeat] 心跳响应异常:', status)
    else if (tracked === false) log('debug', '[Heartbeat] 会话未追踪:', reason ?? '')
  } catch (error) {
    log('debug', '[Heartbeat] 心跳失败（忽略）:', error)
  }
}

function startSessionHeartbeat(): void {
  if (!storedToken() || beats) return
  beats = setInterval(beat, beatEvery)
  clearTimeout(firstBeat)
  firstBeat = setTimeout(beat, firstBeatAfter)
  log('log', '✅ [Auth] 会话心跳已启动（2 分钟间隔）')
}

function stopSessionHeartbeat(): void {
  clearInterval(beats)
  clearTimeout(firstBeat)
  beats = undefined
}

export const MobileAuth = {
  getToken: storedToken,
  setToken,
  getUser: storedUser,
  setUser,
  getPermissions,
  setPermissions,
  hasPermission,
  getTenantId: resolveRequestTenantId,
  isRemembered: (): boolean => store.get('kalvio_remember') === 'true',
  checkSession,
  validateToken,
  logout,
  startSessionHeartbeat,
  stopSessionHeartbeat,
  request,
  get,
  post,
  put,
  upload: uploadFile,
}
