/** What the device's own failures are called; handed to the platform layer with each change of language. */
import type { FailureKind, Locale } from '@/types'

/**
 * The two Record types make the compiler ask for each kind in each language, so a new FailureKind
 * or Locale needs its texts here. They are part of the code, not of the catalogues loaded later:
 * apply in i18n.ts can hand over the row of the new language without waiting, at launch as well as
 * on a change.
 */
export const deviceFailures: Record<Locale, Record<FailureKind, string>> = {
  'zh-CN': {
    cancelled: '已取消',
    denied: '没有使用权限，请在系统设置中开启',
    timeout: '请求超时，请稍后重试',
    network: '网络连接失败，请检查网络',
    unsupported: '此手机不支持此功能',
    unavailable: '暂时无法使用，请稍后重试',
    full: '手机存储空间已满，请清理空间后重试',
    failed: '操作失败，请重试',
  },
  en: {
    cancelled: 'Cancelled',
    denied: 'Permission denied. Allow it in the system settings.',
    timeout: 'The request timed out. Please try again.',
    network: 'No connection. Please check your network.',
    unsupported: 'This phone does not support this.',
    unavailable: 'Not available right now. Please try again.',
    full: 'This phone is out of storage. Free some space and try again.',
    failed: 'Something went wrong. Please try again.',
  },
  ja: {
    cancelled: 'キャンセルしました',
    denied: '使用が許可されていません。システム設定で許可してください',
    timeout: 'タイムアウトしました。もう一度お試しください',
    network: '接続できません。ネットワークを確認してください',
    unsupported: 'この端末では利用できません',
    unavailable: '現在利用できません。もう一度お試しください',
    full: '端末の空き容量がありません。空きを作ってから、もう一度お試しください',
    failed: '処理に失敗しました。もう一度お試しください',
  },
}
