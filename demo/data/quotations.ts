/** What repairs would cost, as offered to customers. */
import type { ApprovalRecord } from '@/types'
import { dateIn } from './clock'
import { totalOf } from './purchase-requests'
import { perCompany, type Company } from './records'

const statuses = ['quoted', 'approved', 'quoted', 'draft', 'used', 'quoted', 'replaced', 'cancelled']
const approvalBehind: Record<string, string> = { quoted: 'pending', approved: 'approved', used: 'approved' }
const lineStatuses = ['quoted', 'quoted', 'replaced', 'used', 'cancelled']
const work = ['制动系统修复', '年度大修', '电气柜改造', '点检缺陷整改']
const notes = ['报价有效期 30 天，含现场安装。', null, '不含吊车费用。']

/** Parts are named in the customer's language where somebody translated them. */
const translated: Record<string, Record<string, string>> = {
  制动闸瓦: { zh: '制动闸瓦', en: 'Brake shoe', ja: 'ブレーキシュー' },
  编码器: { zh: '编码器', en: 'Encoder', ja: 'エンコーダ' },
  限位开关: { zh: '限位开关', en: 'Limit switch' },
  液压油滤芯: { zh: '液压油滤芯' },
}

export const quotations = perCompany((company) => {
  const { series, equipment, customers } = company
  const parts = company.parts.slice(0, 20)
  const roots = equipment.filter((one) => !one.parent_equipment_id)
  return Array.from({ length: 16 }, (_, index) => {
    const id = `QT-${series}-${String(index + 1).padStart(3, '0')}`
    const root = roots[(index * 3) % roots.length]!
    const items = Array.from({ length: 2 + (index % 5) }, (__, line) => {
      const part = parts[(index * 2 + line * 3) % parts.length]!
      const quantity = 1 + ((index + line) % 4)
      return {
        id: `${id}-${line + 1}`,
        part_name: part.name,
        part_name_i18n: translated[part.name] ?? null,
        part_code: part.part_number,
        part_spec: line % 2 ? '原厂件' : null,
        status: lineStatuses[(index + line) % lineStatuses.length]!,
        quantity,
        unit_price: part.unit_price,
        line_amount: totalOf([{ quantity, unit_price: part.unit_price }]),
      }
    })
    const status = statuses[index % statuses.length]!
    const items_amount = totalOf(items)
    const service_charge = 800 + (index % 4) * 450
    return {
      id,
      quotation_code: id.replace('QT', 'BJ'),
      title: `${root.name} ${work[index % work.length]}`,
      customer_name: String(root.customer_name ?? customers[0]),
      brand: index % 3 ? String(root.manufacturer ?? '') : null,
      quotation_date: dateIn(-index * 2),
      status,
      approval_status: approvalBehind[status] ?? null,
      items_amount,
      service_charge,
      total_amount: items_amount + service_charge,
      notes: notes[index % notes.length]!,
      items,
    }
  })
})

export function followQuotationApproval(company: Company, { business_id, status = '' }: ApprovalRecord) {
  const quotation = quotations(company).find((one) => one.id === business_id)
  if (quotation)
    Object.assign(quotation, { status: status === 'approved' ? status : 'quoted', approval_status: status })
}
