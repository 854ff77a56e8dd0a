/*
 * Defines the two demo tenants with their staff, rights and departments. Lists of rights are put
 * together per job, and person() turns a job and a few facts into a full account. People point to
 * departments by id and to tenants by the very objects declared here. Equipment finds its
 * department through the type codes that the department lists, and the duty list is kept apart
 * from the accounts.
 */
import type { Tenant, User } from '@/types'

export const plant: Tenant = { tenant_id: 'TENANT-EAST', tenant_name: '华东制造一厂', tenant_code: 'east' }
export const port: Tenant = { tenant_id: 'TENANT-PORT', tenant_name: '港口物流中心', tenant_code: 'port' }

/**
 * The base of all three jobs: a right added here also reaches managers and storekeepers.
 */
const technicianRights = [
  'mobile:scan:qr',
  'mobile:workorder:view',
  'mobile:workorder:execute',
  'workorder:update',
  'mobile:report:issue',
  'mobile:gps:checkin',
  'mobile:inspection:execute',
  'inspection:execute',
  'sop:link:view',
  'service_signature:sign',
  'shift_schedule:my_view',
  'shift_schedule:self_adjust_time',
  'shift_handover:view',
  'training:record:my_view',
  'equipment_inventory:view',
  'spare_part_inventory:view',
  'purchase_request:view',
  'purchase_request:create',
]

/**
 * This runs while the module loads and calls rights() from further down, which works because a
 * function declaration is hoisted; a const arrow function there would throw.
 */
const everyRight = [
  ...technicianRights,
  ...rights('workorder', 'create assign rate export'),
  ...rights('equipment', 'create update delete generate_components'),
  ...rights('approval', 'approve'),
  ...rights('cost', 'item_edit'),
  ...rights('inventory', 'manage'),
  ...rights('spare_part', 'view manage'),
  ...rights('spare_part_inventory', 'manage'),
  ...rights('purchase_request', 'update receive'),
  ...rights('quotation', 'view create update delete submit export'),
  ...rights('aggregate_report', 'view create delete submit recalc'),
  ...rights('shift_handover', 'manage'),
  ...rights('shift_schedule', 'manage'),
]

/**
 * Splits at single spaces: 'spare_part' with 'view manage' becomes 'spare_part:view' and
 * 'spare_part:manage'.
 */
function rights(resource: string, actions: string) {
  return actions.split(' ').map((action) => `${resource}:${action}`)
}

export interface Person extends User {
  user_id: string
  username: string
  display_name: string
  department_id: string
  permissions: string[]
  accessible_tenants: Tenant[]
}

type Job = 'manager' | 'technician' | 'storekeeper'

/**
 * People with the same job share one permissions array, so changing it through one person changes
 * it for all of them.
 */
const jobs: Record<Job, { role: string; permissions: string[] }> = {
  manager: { role: '设备主管', permissions: everyRight },
  technician: { role: 'technician', permissions: technicianRights },
  storekeeper: {
    role: '仓库管理员',
    permissions: [
      ...technicianRights,
      ...rights('spare_part', 'view manage'),
      'spare_part_inventory:manage',
      'purchase_request:receive',
    ],
  },
}

/**
 * The name serves as display_name too, and more than one tenant makes the account a global user.
 * The role is a text for display in some jobs, whereas roles carries the job's own key.
 */
function person(
  user_id: string,
  username: string,
  name: string,
  job: Job,
  department_id: string,
  tenants: Tenant[],
): Person {
  const { role, permissions } = jobs[job]
  return {
    user_id,
    username,
    name,
    display_name: name,
    role,
    roles: [{ code: job }],
    department_id,
    permissions,
    is_global_user: tenants.length > 1,
    accessible_tenants: tenants,
  }
}

/** Everybody who works for the company. Only those with a password can sign in. */
export const people: Person[] = [
  person('U-1001', 'demo', '陈志远', 'manager', 'DEP-01', [plant, port]),
  person('U-1002', 'tech', '李伟', 'technician', 'DEP-02', [plant]),
  person('U-1003', 'wangfang', '王芳', 'manager', 'DEP-01', [plant, port]),
  person('U-1004', 'zhangqiang', '张强', 'technician', 'DEP-02', [plant]),
  person('U-1005', 'zhaolei', '赵磊', 'technician', 'DEP-03', [plant]),
  person('U-1006', 'liuyang', '刘洋', 'technician', 'DEP-04', [plant]),
  person('U-1007', 'sunli', '孙丽', 'storekeeper', 'DEP-05', [plant]),
  person('U-1008', 'lintao', '林涛', 'manager', 'DEP-01', [plant]),
  person('U-2001', 'huangbo', '黄波', 'manager', 'DEP-11', [port]),
  person('U-2005', 'maqing', '马青', 'manager', 'DEP-11', [port]),
  person('U-2002', 'zhoujie', '周杰', 'technician', 'DEP-12', [port]),
  person('U-2003', 'wumin', '吴敏', 'technician', 'DEP-12', [port]),
  person('U-2004', 'xuhao', '徐浩', 'technician', 'DEP-13', [port]),
]

/**
 * Returns a test to hand to filter or find. Tenants are compared by identity, so a copy of plant
 * with equal fields would match nobody.
 */
export const worksFor = (tenant: Tenant) => (one: Person) => one.accessible_tenants.includes(tenant)

/** The third decides what the first has asked for. */
export const passwords = { demo: 'demo', tech: 'tech', wangfang: 'wangfang' }

/** Who is at work now. The plant sends only these people out. */
const offDuty = new Set(['U-1004', 'U-1005', 'U-1008', 'U-2004'])
/**
 * Only absence is listed: a newly added person counts as on duty until the id is put into the set.
 */
export const isOnDuty = (one: Person) => !offDuty.has(one.user_id)

export interface Department {
  department_id: string
  name: string
  parent_id: string | null
  /** Codes of the kinds of equipment that it looks after. */
  equipment: string
}

/**
 * With an id and a name alone it makes a department at the top that lists no codes.
 */
const department = (
  department_id: string,
  name: string,
  parent_id: string | null = null,
  equipment = '',
): Department => ({ department_id, name, parent_id, equipment })

/** Who looks after an equipment; of a kind that nobody names, the head of all. */
export const departmentFor = (departments: Department[], { equipment_type_id }: Record<string, unknown>) =>
  departments.find((one) => one.equipment.split(' ').includes(String(equipment_type_id ?? '').slice(5)))!

/**
 * Codes are what follows 'TYPE-' in equipment_type_id: 'TYPE-DT' is cut to 'DT' and leads to
 * DEP-03. If a code stood in two departments, the first would get it.
 */
export const plantDepartments = [
  department('DEP-01', '设备部'),
  department('DEP-02', '起重机维保组', 'DEP-01', 'QD MG'),
  department('DEP-03', '电梯维保组', 'DEP-01', 'DT'),
  department('DEP-04', '机加设备组', 'DEP-01', 'JC CY KY CC GD'),
  department('DEP-05', '备件仓库'),
]

/**
 * The ids have to match department_id in people, because a purchase draft looks up the
 * department's name that way.
 */
export const portDepartments = [
  department('DEP-11', '港机设备部'),
  department('DEP-12', '岸桥维保组', 'DEP-11', 'AQ'),
  department('DEP-13', '堆场维保组', 'DEP-11', 'LT ZM JQ GC GD LX'),
]
