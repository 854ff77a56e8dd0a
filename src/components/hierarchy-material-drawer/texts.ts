import { materialTexts, type MaterialTexts } from '@/components/material-form/texts'
import { partCode } from '@/components/material-form/parts'
import { partScanTexts } from '@/composables/scan'
import { translate as t } from '@/utils/i18n'

/** This drawer speaks Chinese in part, whatever the language. */
export const groupTexts = (): MaterialTexts =>
  materialTexts({
    chosenPart: (part) => [
      `${t('workorderDetail.material.partCode')}: ${partCode(part)}`,
      `${t('workorderDetail.material.stockQty')}: ${part.quantity} | 单价: ¥${part.unit_price ?? 0}`,
    ],
    quantity: '数量',
    location: '领料仓库',
    locationPlaceholder: '请选择仓库/库位...',
    noLocations: '暂无仓库数据',
    batch: '批次号',
    batchPlaceholder: '输入或扫码自动填充（可选）',
    scan: '扫码',
    notes: '备注',
    notesPlaceholder: '输入备注信息（可选）',
    adjust: '允许库存不足时兜底调整',
    adjustHint: '勾选后，如果库存不足将自动创建调整记录',
    scanning: partScanTexts({
      title: '扫码识别',
      hint: '选择识别方式',
      camera: '摄像头扫码识别',
      cameraHint: '实时对准条码/二维码进行识别',
      album: '从相册选择照片',
      albumHint: '选择已有图片识别批次条码',
      cancel: '取消',
    }),
    recognized: (name, batch) => `${t('workorderDetail.scan.recognized')}: ${name}${batch && ` | ${batch}`}`,
    incomplete: '请选择工单、仓库并填写数量',
    added: '领料已添加',
    queued: '已离线保存',
    failed: '添加领料失败',
    partsFailed: '加载备件失败',
  })
