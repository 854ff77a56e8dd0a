import { translate } from '@/utils/i18n'

/** The chapters by the names of their files, which are the same in every language. */
export const chapters = [
  '01-快速入门.md',
  '02-仪表盘与工作台.md',
  '03-设备与工单.md',
  '04-点检管理.md',
  '05-维护管理.md',
  '06-库存与采购.md',
  '07-成本与分析.md',
  '08-档案管理.md',
  '09-结构管理.md',
  '10-传感器与IoT.md',
  '11-BIM模型.md',
  '12-知识库与AI.md',
  '13-报表模板.md',
  '14-培训考试.md',
  '15-资质与排班.md',
  '16-运营管理.md',
  '17-系统管理.md',
  '18-移动端操作.md',
].map((file) => ({ file, num: file.slice(0, 2) }))

export type ManualChapter = (typeof chapters)[number]

/** "01. Getting started" */
export const chapterTitle = ({ num }: ManualChapter): string =>
  `${num}. ${translate(`manual.chapter.${num}`)}`
