/** Instructions for the work: PDF files and articles, with the equipment and the tasks that they belong to. */
export interface Sop {
  /**
   * Names the link between a document and its work, and differs from the id of the document
   * itself.
   */
  link_id: string
  /**
   * Decides which optional fields are filled: a 'pdf' entry below has a summary and a download
   * address, a 'knowledge' entry has its content and attachments. The type does not enforce this
   * pairing.
   */
  source_type: 'pdf' | 'knowledge'
  /**
   * Points to a key of library for a PDF, such as 'PDF-101', and to a knowledge_id of articles for
   * knowledge, such as 'KN-001'.
   */
  source_id: string
  source_title: string
  source_subtitle: string
  is_mandatory: boolean
  /** Without types, the document applies to every equipment. */
  equipment_types?: string[]
  /**
   * Holds the Chinese names of order types, not codes. Of the entries below only SOP-L-002 sets
   * it.
   */
  order_types?: string[]
  pdf_summary?: string
  pdf_download_url?: string
  knowledge_content?: string
  attachments?: { name: string; url: string }[]
}

/**
 * Plain text from which a PDF can be made: a heading and its lines, in reading order.
 */
export interface PdfText {
  title: string
  lines: string[]
}

/** The texts of the PDF files by their address. They are in Latin letters, which every viewer has a font for. */
export const pdfTexts: Record<string, PdfText> = {
  'crane-inspection': {
    title: 'SOP-101 Monthly crane inspection',
    lines: [
      '1. Switch off the main power and hang the lock-out tag.',
      '2. Check the hook: opening, wear and safety catch.',
      '3. Check the wire rope: broken wires, diameter, lubrication.',
      '4. Check the brake: lining at least 5 mm, no oil on the drum.',
      '5. Test the upper and lower limit switches without a load.',
      '6. Remove the tag, test travel and hoist, then sign the record.',
    ],
  },
  'lift-rescue': {
    title: 'SOP-201 Releasing people from a lift',
    lines: [
      '1. Speak to the people in the car and keep them calm.',
      '2. Switch off the main power. Two persons are required.',
      '3. Release the brake step by step until the car is level with a floor.',
      '4. Open the landing door with the emergency key.',
      '5. Keep the lift out of service and report the incident.',
    ],
  },
  contract: {
    title: 'Maintenance contract',
    lines: ['Cranes, lifts and machines of plant 1.', 'Response within four hours, day and night.'],
  },
  'lock-out': {
    title: 'SOP-001 Lock-out and tag-out',
    lines: [
      '1. Tell everybody who works with the machine.',
      '2. Switch off and lock every energy source.',
      '3. Release stored energy: springs, pressure, raised loads.',
      '4. Try to start. Nothing may move.',
      '5. Only the person who placed a lock removes it.',
    ],
  },
}

/**
 * The name should be a key of pdfTexts: 'lock-out' becomes /api/v1/documents/lock-out.pdf. Since
 * that record accepts any string as key, the compiler does not notice a misspelt name.
 */
const pdfAddress = (name: string) => `/api/v1/documents/${name}.pdf`

/** The files of the document library by their id, with the right that some of them ask for. */
export const library: Record<string, { text: string; right?: string }> = {
  'PDF-001': { text: 'lock-out' },
  'PDF-101': { text: 'crane-inspection' },
  'PDF-201': { text: 'lift-rescue' },
  'PDF-301': { text: 'contract', right: 'purchase_request:view' },
}

/**
 * Each PDF entry names its file twice, by source_id through library and by address, and both must
 * lead to the same text: 'PDF-101' stands for 'crane-inspection' there, and pdfAddress gets that
 * name here. Equipment types are written as ids, 'TYPE-' and the code of the kind, in the form
 * that equipment-types.ts builds them.
 */
export const sops: Sop[] = [
  {
    link_id: 'SOP-L-001',
    source_type: 'pdf',
    source_id: 'PDF-001',
    source_title: '上锁挂牌作业规程',
    source_subtitle: '安全 · 全部设备',
    is_mandatory: true,
    pdf_summary: '检修前切断并锁定所有能源，确认设备不能启动。',
    pdf_download_url: pdfAddress('lock-out'),
  },
  {
    link_id: 'SOP-L-002',
    source_type: 'pdf',
    source_id: 'PDF-101',
    source_title: '起重机月度点检规程',
    source_subtitle: '点检 · 起重设备',
    is_mandatory: true,
    equipment_types: ['TYPE-QD', 'TYPE-MG', 'TYPE-AQ', 'TYPE-LT'],
    order_types: ['定期检查', '巡检', '强制检验'],
    pdf_summary: '吊钩、钢丝绳、制动器和限位开关的检查步骤与报废标准。',
    pdf_download_url: pdfAddress('crane-inspection'),
  },
  {
    link_id: 'SOP-L-003',
    source_type: 'pdf',
    source_id: 'PDF-201',
    source_title: '电梯困人救援规程',
    source_subtitle: '应急 · 电梯',
    is_mandatory: true,
    equipment_types: ['TYPE-DT'],
    pdf_summary: '两人操作，平层后方可开门。',
    pdf_download_url: pdfAddress('lift-rescue'),
  },
  {
    link_id: 'SOP-L-004',
    source_type: 'knowledge',
    source_id: 'KN-001',
    source_title: '制动器间隙调整经验',
    source_subtitle: '知识库 · 起重设备',
    is_mandatory: false,
    equipment_types: ['TYPE-QD', 'TYPE-MG', 'TYPE-AQ', 'TYPE-LT', 'TYPE-DT'],
    knowledge_content: '松开锁紧螺母，将两侧闸瓦间隙调到 0.8–1.0 mm，空载试吊三次后复测。',
    attachments: [{ name: '起重机月度点检规程.pdf', url: pdfAddress('crane-inspection') }],
  },
]

/**
 * The article behind SOP-L-004, tied to it by 'KN-001' alone. Title, attachment and the gap of
 * 0.8–1.0 mm are written out in both places, so a change here has to be repeated there. The
 * content here is HTML, while knowledge_content is plain text.
 */
export const articles = [
  {
    knowledge_id: 'KN-001',
    title: '制动器间隙调整经验',
    category: '起重设备',
    content:
      '<h3>步骤</h3><ol><li>切断电源并挂牌。</li><li>松开锁紧螺母。</li><li>两侧间隙调到 0.8–1.0 mm。</li></ol><p>空载试吊三次后复测。</p>',
    attachments: [{ name: '起重机月度点检规程.pdf', url: pdfAddress('crane-inspection') }],
    updated_by: '王芳',
  },
]
