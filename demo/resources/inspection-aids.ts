/** What the screen shows beside a checklist, and the readers that help to fill it in. */
import { Hono } from 'hono'
import { kinds } from '../data/kinds'
import { languageMap, type Names } from '../data/names'
import { daysAgo } from '../data/clock'
import { find, need, readBody, Refusal, textOf, type Env } from '../http'
import { addOrder } from '../new-order'
import { groupFields } from '../data/orders'
import { archiveAddress } from '../data/site-facts'
import { orderOf } from './work-orders'

/**
 * The alerts route takes entries from the start, so the order decides which ones appear first.
 * There are four because the remainder of a division by 5 is at most 4.
 */
const alerts = [
  {
    alert_type: 'fault_frequency',
    alert_level: 'critical',
    title: '故障频发',
    message: '30 天内发生 3 次过载停机。',
    suggestion: '检查制动间隙和载荷限制器。',
  },
  {
    alert_type: 'anomaly_pattern',
    alert_level: 'warning',
    title: '温度异常',
    message: '电机温度连续三次高于平均值 12 °C。',
    suggestion: '清理散热风道，复测温度。',
  },
  {
    alert_type: 'maintenance_overdue',
    alert_level: 'warning',
    title: '保养逾期',
    message: '季度保养已逾期 6 天。',
  },
  {
    alert_type: 'inspection_trend',
    alert_level: 'info',
    title: '磨损加快',
    message: '钢丝绳直径比上月减少 0.3 mm。',
  },
]

/**
 * Each row holds the category id, the picture file and the names of the category. The two rows for
 * whole machines share a category, since a model gets at most one of them.
 */
const pictureNames: [string, string, Names][] = [
  ['structure', 'crane.svg', ['整机', 'Whole machine', '全体']],
  ['structure', 'gantry.svg', ['整机', 'Whole machine', '全体']],
  ['plate', 'plate.svg', ['铭牌', 'Plate', '銘板']],
]

export const inspectionAids = () =>
  new Hono<Env>()
    .get('/alerts', (ask) => {
      const { equipment_id } = ask.req.query()
      const target = ask.var.company.equipment.find((one) => one.equipment_id === equipment_id)
      // Every second whole equipment has something to tell.
      const count =
        target && !target.parent_equipment_id ? Math.max(0, 100 - Number(target.health_score)) % 5 : 0
      // A health score of 63 leaves 37, and 37 % 5 is 2, so the first two alerts are shown. A
      // score above 100 counts as 0 and shows none. The same equipment gets the same alerts as
      // long as its score stays.
      return ask.json({
        alerts: alerts.slice(0, count).map((one, index) => ({
          ...one,
          alert_id: `ALERT-${equipment_id}-${index + 1}`,
          equipment_id,
          equipment_name: target?.name,
          created_at: daysAgo(index + 0.2),
        })),
      })
    })
    .get('/mobile/equipment-models/:id/category-pictures', (ask) => {
      const code = ask.req.param('id').replace('MODEL-', '')
      const kind = Object.values(kinds).find((one) => one.code === code)
      // The plate goes to each model, the machine picture only to the kind that names it. An
      // unknown code leaves the kind undefined, so just the plate remains.
      const own = pictureNames.filter(([, file]) => file === 'plate.svg' || file === `${kind?.picture}.svg`)
      return ask.json({
        items: own.map(([id, file, names], index) => ({
          id: `PIC-${code}-${index + 1}`,
          file_url: `/media/equipment/${file}`,
          file_type: 'image',
          category: { id, name: names[0], name_i18n: languageMap(names) },
        })),
      })
    })
    .get('/work-orders/:id/archive-pdf', (ask) => {
      const { work_order_id, completed_at } = orderOf(ask)
      // It takes a moment to write.
      const isReady = completed_at && Date.now() - Date.parse(completed_at) > 5000
      // An empty object stands for an order that isn't completed as well as for one completed
      // within the last five seconds.
      return ask.json(isReady ? { archive: { pdf_url: archiveAddress(work_order_id) } } : {})
    })
    .post('/work-orders/create-hierarchy', async (ask) => {
      need(ask, 'workorder:create')
      const { company } = ask.var
      // The two equipment fields are taken out, so that what is left in body can go to addOrder as
      // the content of each order.
      const { root_equipment_id, selected_equipment_ids, ...body } = await readBody(ask)
      const root = find(company.equipment, 'equipment_id', textOf(root_equipment_id), '设备')
      const chosen = Array.isArray(selected_equipment_ids) ? selected_equipment_ids : []
      if (!chosen.length) throw new Refusal(422, 'workorder.equipment_required', '请选择设备')
      // All targets are looked up before the first order is made, so an id that find refuses
      // leaves no half-made group behind.
      const targets = chosen.map((id) => find(company.equipment, 'equipment_id', textOf(id), '设备'))
      // Reads the last three characters of each group id; orders without a group count as 0. The
      // leading 0 gives a start when the company has no orders. If the highest group ends in 007,
      // the new one ends in 008.
      const last = Math.max(0, ...company.orders.map((one) => Number(one.hierarchy_group_id?.slice(-3) ?? 0)))
      // The group's title is the sent one without the root's name and then without leading digits
      // and hyphens. For a root named Crane, "12-3Crane点检" becomes "12-3点检" and then "点检". If
      // nothing is left, "点检" is used. The name has to go first, or digits at the start of a title
      // could not be told from those within the name.
      const group = groupFields(
        `HG-${company.series}-${String(last + 1).padStart(3, '0')}`,
        textOf(body.title)
          .replace(String(root.name), '')
          .replace(/^[\d-]+/, '') || '点检',
        root,
      )
      // All orders share the group's fields and are numbered from 1 in the order in which the
      // equipment was sent.
      const created = targets.map((target, index) =>
        addOrder(ask, target, body, { ...group, sort_order: index + 1 }),
      )
      return ask.json(
        {
          count: created.length,
          created_work_orders: created.map((one) => one.work_order_id),
          hierarchy_group_id: group.hierarchy_group_id,
          approval_required: false,
        },
        201,
      )
    })
    .post('/ocr/recognize', async (ask) => {
      const { image_base64, recognition_type } = await readBody(ask)
      // Only the length of the encoded text is used; the picture itself is not looked at.
      const size = textOf(image_base64).length
      if (!size) throw new Refusal(422, 'ocr.image_required', '没有收到图片')
      // The same picture always reads the same.
      const value = ((size % 900) / 10).toFixed(1)
      // For a text of 12345 characters the value above is 645 / 10, so "64.5", and the confidence
      // is 0.5 + 45 / 100, so 0.95. The confidence stays between 0.5 and 0.99.
      const log = { log_id: `OCR-${size}`, confidence_score: 0.5 + (size % 50) / 100 }
      // A meter reading is answered with a number, any other type with a list of words in which
      // the same value stands as text.
      return ask.json(
        recognition_type === 'meter_reading'
          ? { ...log, recognized_value: Number(value) }
          : { ...log, words_result: [{ words: '额定载荷' }, { words: `${value} t` }] },
      )
    })
    .put('/ocr/:id/correct', async (ask) => {
      const { manual_correction } = await readBody(ask)
      if (!textOf(manual_correction)) throw new Refusal(422, 'ocr.correction_required', '请填写修正内容')
      return ask.json({ success: true })
    })
    .post('/voice/transcribe', async (ask) => {
      const { audio_base64 } = await readBody(ask)
      const size = textOf(audio_base64).length
      if (!size) throw new Refusal(422, 'voice.audio_required', '没有收到录音')
      // The temperature follows from the length of the recording's text: 12345 characters leave
      // 345, which reads as -34.5. The same recording thus gives the same sentence.
      return ask.json({ data: { transcribed_text: `制动器有轻微异响，温度 -${(size % 400) / 10} 度` } })
    })

/** Answers from the instructions, by the words of the question. */
export const knowledge = () =>
  new Hono<Env>().post('/ask', async (ask) => {
    const question = textOf((await readBody(ask)).question)
    const known = [
      [/异响|声音/, '先检查制动间隙和轴承润滑。\n间隙超过 1.0 mm 时重新调整，仍有异响则更换轴承。'],
      [/油|漏/, '擦净后观察 10 分钟，确认渗漏位置。\n更换密封圈，并补油到标线之间。'],
      [/磨损|断丝/, '测量三处取最小值。\n磨损超过 7% 或每捻距断丝超过 10 根时更换。'],
    ] as const
    // The first pattern that fits wins, so a question about both 异响 and 漏 gets the answer on
    // noise. The order of the list is therefore part of the behaviour.
    const found = known.find(([words]) => words.test(question))
    // A question of fewer than two characters gets an empty list of sources and no answer at all,
    // even if a pattern fits.
    if (question.length < 2) return ask.json({ sources: [] })
    const score = found ? 0.86 : 0.31
    // The four sources are the same for each question, and just their scores differ. With a match
    // they run 0.86, 0.79, 0.72, 0.65; without one they start at 0.31, the general answer is given
    // and the warning of low quality is set.
    return ask.json({
      answer: found?.[1] ?? '没有直接对应的说明，请核对设备手册并拍照记录。',
      sources: ['SOP-101 起重机月度点检', 'SOP-204 制动器调整', 'SOP-310 润滑规程', '设备手册 第 6 章'].map(
        (doc_name, index) => ({ doc_name, score: score - index * 0.07 }),
      ),
      quality_metrics: { low_quality_warning: !found, avg_score: score },
      tokens_used: 120,
    })
  })
