/** The ways from home to the other screens, in the order of the grid, each with the right that it takes. */
import {
  faArrowsRotate,
  faArrowUpFromBracket,
  faBook,
  faBoxesStacked,
  faBoxOpen,
  faCalendarDays,
  faCartShopping,
  faChartColumn,
  faClipboardList,
  faFileLines,
  faGraduationCap,
  faPuzzlePiece,
  faQrcode,
  faSignature,
  faTriangleExclamation,
  faUserTag,
  faWrench,
  type IconDefinition,
} from '@fortawesome/free-solid-svg-icons'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import type { PlainRoute } from '@/types'
import { clearMainTabSource, switchToMainTab } from '@/utils/main-tab'
import type { DispatchView } from '@/notices/subject'

/**
 * Only a description: the rights are listed here but not checked, and for 'scan' and 'repair'
 * whoever shows the action must do the work.
 */
export interface QuickAction {
  /** Text key of the label. */
  label: string
  icon: IconDefinition
  /** Any of these rights shows the action; none is needed without them. */
  rights?: string[]
  /** Where it leads, or what the screen itself does. */
  open: (() => unknown) | 'scan' | 'repair'
  /**
   * Names a count rather than holding it, since the lists are built once, when the module loads.
   */
  badge?: 'dispatches'
}

/** The screen that opens lights no tab. */
function push(name: PlainRoute) {
  // Gives back a function, so that building the lists opens nothing. The tab source is cleared
  // before the screen is pushed, and the result of the push goes back to the caller.
  return () => {
    clearMainTabSource()
    return pages.push(name)
  }
}

/**
 * Actions made here lead to the same screen and differ only in the stored view. It is stored
 * before the push, so that it is there when the screen opens; the last pair of brackets runs the
 * function that push returns.
 */
function dispatch(view: DispatchView) {
  return () => {
    store.set('dispatch_view_mode', view)
    return push('dispatch')()
  }
}

/**
 * The tasks are a main tab: they are switched to, not pushed, and the tab source isn't cleared
 * here.
 */
export const openTasks = () => switchToMainTab(pages.routePath('workorders'))

/**
 * Equipment names no right and so is open to everyone; scan and repair carry a word in place of a
 * function.
 */
export const mainActions: QuickAction[] = [
  { label: 'home.scan', icon: faQrcode, rights: ['mobile:scan:qr'], open: 'scan' },
  { label: 'home.calendar', icon: faCalendarDays, rights: ['mobile:workorder:view'], open: push('calendar') },
  { label: 'home.repair', icon: faWrench, rights: ['mobile:report:issue'], open: 'repair' },
  {
    label: 'home.serviceSignature',
    icon: faSignature,
    rights: ['service_signature:sign'],
    open: push('service-signature'),
  },
  {
    label: 'home.aggregateReport',
    icon: faChartColumn,
    rights: ['aggregate_report:view'],
    open: push('aggregate-report'),
  },
  { label: 'home.quotation', icon: faFileLines, rights: ['quotation:view'], open: push('quotation') },
  { label: 'home.equipment', icon: faBoxesStacked, open: push('equipment') },
]

/**
 * One right is enough where two are named: with workorder:assign alone a user gets quick assign
 * but not dispatch management, with workorder:update both.
 */
export const moreActions: QuickAction[] = [
  { label: 'home.tasks', icon: faClipboardList, rights: ['mobile:workorder:view'], open: openTasks },
  {
    label: 'dispatchMgmt.title',
    icon: faArrowUpFromBracket,
    rights: ['workorder:update'],
    open: dispatch('dispatch-mgmt'),
    badge: 'dispatches',
  },
  {
    label: 'quickAssign.title',
    icon: faUserTag,
    rights: ['workorder:assign', 'workorder:update'],
    open: dispatch('quick-assign'),
  },
  { label: 'home.inventory', icon: faBoxOpen, rights: ['equipment_inventory:view'], open: push('inventory') },
  {
    label: 'home.sparePartInventory',
    icon: faPuzzlePiece,
    rights: ['spare_part_inventory:view'],
    open: push('spare-part-inventory'),
  },
  {
    label: 'shiftHandover.title',
    icon: faArrowsRotate,
    rights: ['shift_handover:view'],
    open: push('shift-handover'),
  },
  {
    label: 'home.purchaseRequest',
    icon: faCartShopping,
    rights: ['purchase_request:view'],
    open: push('purchase-request'),
  },
  {
    label: 'home.inventoryAlerts',
    icon: faTriangleExclamation,
    rights: ['spare_part:view'],
    open: push('inventory-alerts'),
  },
  { label: 'home.myTraining', icon: faGraduationCap, open: push('my-training') },
  { label: 'home.manual', icon: faBook, open: push('manual') },
]
