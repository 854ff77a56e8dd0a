/**
 * The five main tabs. Moving between them replaces all screens; the tab from which the user came stays lit on the
 * screens behind it.
 */
import * as bus from '@/platform/bus'
import { isFailure } from '@/platform/failures'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { toast } from '@/platform/messages/toast'
import type { RouteName } from '@/types'
import { translate } from './i18n'
import { writeLog } from './log'

const tab = <N extends string>(name: N, label: string) => ({ name, path: pages.routePath(name), label })

/** In the order of the bar. Labels are text keys. */
export const mainTabs = [
  tab('index', 'nav.home'),
  tab('workbench', 'nav.workbench'),
  tab('workorders', 'nav.tasks'),
  tab('approval', 'nav.approval'),
  tab('profile', 'nav.profile'),
] as const

const home = mainTabs[0].path
const noTab = '__none__'

/** Screens that belong to a main tab, by the folder of their path. */
const owners: Record<string, (typeof mainTabs)[number]['name']> = {
  index: 'index',
  workbench: 'workbench',
  workorders: 'workorders',
  'workorder-detail': 'workorders',
  inspection: 'workorders',
  approval: 'approval',
  'approval-detail': 'approval',
  profile: 'profile',
}

/** The main tab to which a screen's path belongs; '' lights none. */
export function normalizeMainTabSource(path: string, fallback = home, allowEmpty = false): string {
  if (!path) return allowEmpty ? '' : fallback
  if (path === noTab) return ''
  const folder = /^\/pages\/([^/]+)\//.exec(path)?.[1]
  return folder && Object.hasOwn(owners, folder) ? pages.routePath(owners[folder]!) : fallback
}

export const getMainTabSource = (fallback = home, allowEmpty = false): string =>
  normalizeMainTabSource(store.get('kalvio_main_tab_source') ?? '', fallback, allowEmpty)

export function setMainTabSource(path: string): string {
  const source = normalizeMainTabSource(path, home, true)
  store.set('kalvio_main_tab_source', source || noTab)
  bus.emit('main-tab-source-changed', source)
  return source
}

/** The next screen lights no tab. */
export const clearMainTabSource = (): string => setMainTabSource('')

/** False when another step has overtaken this one: that one counts. */
export function tellUnopened(screen: RouteName, error: unknown): boolean {
  if (isFailure(error, 'cancelled')) return false
  writeLog('error', 'utils/main-tab', `[MainTab] ${screen} did not open:`, error)
  toast(isFailure(error) ? error.message : translate('common.loadFailed'))
  return true
}

/** Whether it navigated: not when the tab already is the only screen. */
export function switchToMainTab(path: string, fallback = home): boolean {
  const lit = getMainTabSource('', true)
  const target = setMainTabSource(normalizeMainTabSource(path, fallback))
  const { name } = mainTabs.find((each) => each.path === target) ?? mainTabs[0]
  if (pages.top() === name && pages.depth() === 1) return false
  pages.replaceAll(name).catch((error: unknown) => {
    if (tellUnopened(name, error)) setMainTabSource(lit)
  })
  return true
}
