/** What people must hold to work on which equipment, and what each of them holds. */
import { dateIn } from './clock'
import { languageMap, type Names } from './names'
import type { Person } from './people'

/**
 * Holds the proofs that kinds of equipment ask for and who has which of them, and checks a person
 * against a list of equipment types. `certificatesOf` turns the short entries of `held` into full
 * records, with dates counted from today. `checkQualification` reads those records, keeps the
 * valid ones and looks for proofs that the equipment asks for and the person lacks. Both meet in
 * the key of `proofs`, which each certificate carries as `proof`.
 */
interface Proof {
  kind: 'certificate' | 'training' | 'permit'
  names: Names
  type: string
  issuer: string
  /** Codes of the kinds of equipment that ask for it. */
  equipment: string
  /** Without it the work is refused, or only advised against. */
  enforcement: 'block' | 'warn'
}

/**
 * `satisfies` checks each entry but keeps the exact keys, so `held` cannot name a proof that is
 * not here. The codes in `equipment` are separated by single spaces and are compared with a
 * `TYPE-` prefix in front.
 */
const proofs = {
  crane: {
    kind: 'certificate',
    names: ['起重机械作业证', 'Crane work certificate', 'クレーン作業資格証'],
    type: 'special_equipment',
    issuer: '市场监督管理局',
    equipment: 'QD MG AQ LT',
    enforcement: 'block',
  },
  lift: {
    kind: 'certificate',
    names: ['电梯修理作业证', 'Lift repair certificate', 'エレベーター修理資格証'],
    type: 'special_equipment',
    issuer: '市场监督管理局',
    equipment: 'DT',
    enforcement: 'block',
  },
  machine: {
    kind: 'training',
    names: ['机床安全培训', 'Machine safety training', '工作機械安全教育'],
    type: 'safety',
    issuer: '安全部',
    equipment: 'JC CY',
    enforcement: 'warn',
  },
  vehicle: {
    kind: 'permit',
    names: ['场内车辆驾驶许可', 'Site driving permit', '構内運転許可証'],
    type: 'other',
    issuer: '安全部',
    equipment: 'CC ZM',
    enforcement: 'warn',
  },
  electric: {
    kind: 'certificate',
    names: ['低压电工作业证', 'Low-voltage electrician certificate', '低圧電気取扱資格証'],
    type: 'electrical',
    issuer: '应急管理局',
    equipment: '',
    enforcement: 'warn',
  },
} satisfies Record<string, Proof>

/** For each person what they hold, with the days until it ends. */
const held: Record<string, [proof: keyof typeof proofs, days: number, status?: string][]> = {
  'U-1001': [
    ['crane', 410],
    ['lift', 25],
    ['machine', 200],
    ['vehicle', -40],
    ['electric', 700],
  ],
  'U-1002': [['crane', 25]],
  'U-1003': [
    ['crane', 300],
    ['lift', 500],
  ],
  'U-1004': [['crane', -12]],
  'U-1005': [
    ['lift', 620],
    ['electric', 90],
  ],
  'U-1006': [
    ['machine', 150],
    ['crane', 365, 'revoked'],
  ],
  'U-2002': [['crane', 220]],
  'U-2003': [
    ['crane', 80],
    ['vehicle', 80],
  ],
}

/**
 * The status follows from the days unless the entry names one: -40 is expired, 0 is still valid,
 * and 365 with `revoked` stays revoked. Numbers come from the position in the list, so the fourth
 * entry of U-1001 is CERT-1001-4, and inserting one before it renumbers it. The issue date lies
 * 1460 days, four times 365, before the expiry. Somebody without an entry gets an empty list.
 */
export const certificatesOf = (userId: string) =>
  (held[userId] ?? []).map(([key, days, status = days < 0 ? 'expired' : 'valid'], index) => {
    const { names, type, issuer } = proofs[key]
    return {
      certification_id: `CERT-${userId.slice(2)}-${index + 1}`,
      proof: key,
      name: names[0],
      name_i18n: languageMap(names),
      certification_no: `T${userId.slice(2)}${String(index + 1).padStart(4, '0')}`,
      certification_type: type,
      issuing_authority: issuer,
      issue_date: dateIn(days - 1460),
      expiry_date: dateIn(days),
      status,
      remark: status === 'revoked' ? '体检未通过，暂停作业' : '',
    }
  })

/** Whether the person may work on equipment of these types. */
export function checkQualification(person: Person, equipmentTypes: unknown[]) {
  // Expired and revoked ones count as not held. U-1004, whose crane certificate ended 12 days ago,
  // is therefore refused for `TYPE-QD`.
  const valid = certificatesOf(person.user_id).filter((one) => one.status === 'valid')
  // One matching code is enough to ask for a proof. With no equipment types nothing is asked for,
  // and everybody qualifies.
  const missing = Object.entries<Proof>(proofs).filter(
    ([key, { equipment }]) =>
      equipment.split(' ').some((code) => equipmentTypes.includes(`TYPE-${code}`)) &&
      !valid.some((one) => one.proof === key),
  )
  // A single blocking proof outweighs any number that only warn. With nothing missing this still
  // yields `warn`, so a caller has to look at `qualified` first.
  const blocks = missing.some(([, { enforcement }]) => enforcement === 'block')
  return {
    enabled: true,
    qualified: !missing.length,
    enforcement: blocks ? 'block' : 'warn',
    message: missing.length
      ? `${person.display_name}缺少${missing.map(([, { names }]) => names[0]).join('、')}`
      : '',
    missing_qualifications: missing.map(([key, { kind, names }]) => {
      return { kind, name_zh: names[0], name: names[1], qualification_type_id: `QT-${key}` }
    }),
  }
}
