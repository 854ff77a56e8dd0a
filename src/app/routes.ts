/** Every screen that the app can open. Its file registers it: `pages/<name>/<name>.vue`. */
import type { Component } from 'vue'
import { mayReplaceAll } from '@/composables/asking/unsaved'
import login from '@/pages/login/login.vue'
import { failure } from '@/platform/failures'
import { watchLeaving } from '@/platform/screens/lifecycle'
import { loading } from '@/platform/messages/loading'
import { isOutdated, startAgain } from '@/platform/network/releases'
import { system } from '@/platform/device/system'
import type { Off, RouteName } from '@/types'
import { ensureTexts, translate } from '@/utils/i18n'
import { within } from '@/utils/within'

interface Route {
  title: string
  /** The screen's own areas scroll, not the screen as a whole. */
  fixed?: true
  /** Another tenant begins it anew: what was entered for one must not end up in another. */
  perTenant?: true
}

/** The titles are the same in every language; what a screen's header shows is its own affair. */
export const routes: Record<RouteName, Route> = {
  login: { title: '登录 - Kalvio移动端' },
  index: { title: 'Kalvio设备运维', fixed: true },
  workorders: { title: '任务中心', fixed: true },
  'workorder-detail': { title: '工单详情' },
  'pdf-preview': { title: '报告预览', fixed: true },
  calendar: { title: '任务日历' },
  equipment: { title: '设备地图' },
  'equipment-create': { title: '新增设备', fixed: true, perTenant: true },
  'equipment-edit': { title: '编辑设备', fixed: true, perTenant: true },
  'equipment-generate': { title: '按模板补齐子机构', fixed: true },
  approval: { title: '审批中心' },
  'approval-detail': { title: '审批详情' },
  profile: { title: '个人中心' },
  inspection: { title: '点检执行' },
  'inspection-create': { title: '新建点检工单', fixed: true, perTenant: true },
  'location-selector': { title: '选择位置' },
  notifications: { title: '通知中心' },
  dispatch: { title: '派单管理' },
  workbench: { title: '工作台' },
  inventory: { title: '设备盘点' },
  'spare-part-inventory': { title: '备件盘点' },
  'shift-handover': { title: '交接班管理' },
  'purchase-request': { title: '采购申请', fixed: true },
  'aggregate-report': { title: '汇总报工', fixed: true },
  'aggregate-report-detail': { title: '汇总报工详情', fixed: true },
  'aggregate-report-create': { title: '新建汇总报工', fixed: true, perTenant: true },
  quotation: { title: '报价单', fixed: true },
  'quotation-create': { title: '新建报价单', fixed: true, perTenant: true },
  'quotation-view': { title: '报价单详情', fixed: true },
  'inventory-alerts': { title: '库存预警', fixed: true },
  'my-training': { title: '我的学习', fixed: true },
  manual: { title: '操作手册' },
  'service-signature': { title: '服务签字' },
}

// The panels beside a screen have names in capitals: they belong to its file and need none of their own.
const screens = import.meta.glob<{ default: Component }>([
  '../pages/*/[a-z]*.vue',
  '!../pages/login/login.vue',
])

/** Every start opens sign-in. A screen that is here already opens in the same frame. */
const loaded = new Map<RouteName, Component>([['login', login]])

async function fetchScreen(name: RouteName): Promise<Component> {
  const [{ default: view }] = await Promise.all([screens[`../pages/${name}/${name}.vue`]!(), ensureTexts()])
  loaded.set(name, view)
  return view
}

const quickLoad = 300
const giveUpAfter = 15_000

/** While the files of a screen are slow to come, the app says so; when they don't come, it stays where it is. */
export async function loadScreen(name: RouteName): Promise<Component> {
  const view = loaded.get(name)
  if (view) return view
  const wasLeft = watchLeaving()
  let endLoading: Off | undefined
  const slow = setTimeout(() => (endLoading = loading(translate('common.loading'))), quickLoad)
  try {
    return await within(giveUpAfter, fetchScreen(name))
  } catch (error) {
    if (await wasLeft()) return loadScreen(name)
    if (!(await isOutdated())) throw error
    if (await mayReplaceAll()) startAgain()
    throw failure('cancelled')
  } finally {
    clearTimeout(slow)
    endLoading?.()
  }
}

const mainScreens: RouteName[] = ['index', 'workorders', 'workbench', 'approval', 'profile']
const likelyNext: Partial<Record<RouteName, RouteName[]>> = {
  login: ['index'],
  index: [...mainScreens, 'workorder-detail', 'notifications'],
  workorders: ['workorder-detail', 'inspection'],
  'workorder-detail': ['inspection'],
  approval: ['approval-detail'],
  equipment: ['equipment-create', 'equipment-edit'],
  'aggregate-report': ['aggregate-report-detail', 'aggregate-report-create'],
  quotation: ['quotation-view', 'quotation-create'],
}

/** Fetches the screens that are likely to be opened from this one, one after the other, when nothing else runs. */
export function prepareNext(name: RouteName): void {
  const names = [...(likelyNext[name] ?? [])]
  const fetchNext = () => {
    const next = names.shift()
    // Without a network the screen is fetched when it is opened.
    if (next) system.whenIdle(() => void fetchScreen(next).then(fetchNext, () => {}))
  }
  fetchNext()
}
