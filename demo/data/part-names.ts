/** Spare parts in three languages, with what they are made to. "#" stands for the size. */
const rows: Record<string, [en: string, ja?: string, spec?: string]> = {
  '深沟球轴承 #': ['Ball bearing #', '深溝玉軸受 #', 'C3'],
  '圆锥滚子轴承 #': ['Tapered roller bearing #', '円すいころ軸受 #'],
  制动闸瓦: ['Brake shoe', 'ブレーキシュー', '300 × 45 mm'],
  制动器推动器: ['Brake thruster', 'ブレーキスラスター', '500 N / 60 mm'],
  '起重钢丝绳 # mm': ['Hoist rope # mm', '巻上ロープ # mm', '6×37 + FC, 1770 MPa'],
  吊钩防脱装置: ['Hook latch', 'フックラッチ', '20 t'],
  曳引轮衬垫: ['Traction sheave liner'],
  电梯门滑块: ['Door guide shoe', 'ドアガイドシュー'],
  '交流接触器 # A': ['Contactor # A', '電磁接触器 # A', 'AC 220 V'],
  热继电器: ['Thermal relay', 'サーマルリレー', '40–63 A'],
  限位开关: ['Limit switch', 'リミットスイッチ', 'IP65'],
  接近传感器: ['Proximity sensor', '近接センサー', 'M18, NPN'],
  编码器: ['Encoder', 'エンコーダ', '1024 P/R'],
  液压油滤芯: ['Hydraulic filter', '作動油フィルター', '10 µm'],
  空气滤芯: ['Air filter', 'エアフィルター'],
  '抗磨液压油 # 号': ['Hydraulic oil ISO VG #', '作動油 VG #', '18 L'],
  锂基润滑脂: ['Lithium grease', 'リチウムグリース', '800 g'],
  吊具旋锁: ['Twist lock', 'ツイストロック', 'ISO 1161'],
  叉车充电接头: ['Charging plug', '充電コネクター', '320 A'],
}

/** A part without a row has its Chinese name alone. */
export function describePart(name: string) {
  // Only digits between a space and another space or the end count as a size: "起重钢丝绳 18 mm" gives
  // 18, while "M12×30" gives none because no space stands before its digits.
  const size = /(?<= )\d+(?= |$)/.exec(name)?.[0] ?? ''
  // The size turns back into "#" to find the row, here '起重钢丝绳 # mm'. Without a row all three stay
  // empty and part_spec becomes null.
  const [en, ja, part_spec = null] = rows[size ? name.replace(size, '#') : name] ?? []
  // Puts the size into a translation; one that is missing stays undefined.
  const sized = (text?: string) => text?.replace('#', size)
  return { name_i18n: en ? { zh: name, en: sized(en), ja: sized(ja) } : null, part_spec }
}
