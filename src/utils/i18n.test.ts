/*
 * Checks the choice and change of language, the filling of texts and the words picked from
 * records. Most tests share one i18n module and set its language first, since its state lasts from
 * test to test; the launch is tried on a fresh copy.
 */
import { afterEach, beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import { computed } from 'vue'
import * as bus from '@/platform/bus'
import { failure } from '@/platform/failures'
import * as store from '@/platform/storage/store'
import { normalizeLocale, setLocale, translate } from './i18n'
import {
  equipmentPlace,
  equipmentTitle,
  localizedEquipmentName,
  localizedEquipmentType,
  pickLocalizedText,
} from '@/records/localized-record'

let warned: MockInstance
beforeEach(() => {
  warned = vi.spyOn(console, 'warn').mockReturnValue()
})
// Clears the stored choice only; the module keeps the language it has.
afterEach(() => store.remove('kalvio_language'))

it('starts in the chosen language, with the texts of the sign-in screen', async () => {
  store.set('kalvio_language', 'ja')
  // The new copy starts without texts and with isComplete false, as at launch.
  vi.resetModules()
  const started = await import('./i18n')
  await started.initLocale()
  expect(started.getCurrentLocale()).toBe('ja')
  expect(started.translate('login.password')).toBe('パスワード')
  // Its namespace isn't loaded yet, so translate gives '' without a warning; the computed value
  // follows when ensureTexts replaces the texts.
  const later = computed(() => started.translate('nav.home'))
  expect(later.value).toBe('')
  await started.ensureTexts()
  expect(later.value).toBe('ホーム')
  expect(warned).not.toHaveBeenCalled()
})

it('changes language for texts on the screen, failures and listeners alike', async () => {
  await setLocale('zh')
  const shown = computed(() => translate('home.deviceCount', { count: 3 }))
  const before = shown.value
  const heard: string[] = []
  const stop = bus.on('locale-changed', () => heard.push(translate('common.cancel')))
  // The second choice overtakes the first.
  await Promise.all([setLocale('ja'), setLocale('en-GB')])
  stop()
  expect([before, shown.value]).toEqual(['3 个设备', '3 devices'])
  // One event, not two: when the Japanese texts arrive, wanted is already 'en', so that call ends
  // before apply. The listener reads the new text because apply runs before the event.
  expect(heard).toEqual(['Cancel'])
  expect(store.get('kalvio_language')).toBe('en')
  expect(failure('cancelled').message).toBe('Cancelled')
})

it('fills placeholders in one pass and says which key has no text', async () => {
  await setLocale('en')
  expect(translate('home.deviceCount')).toBe('{count} devices')
  // A value goes in as it is: its own {count} isn't filled again, and $& has no special meaning
  // because replace gets a function.
  expect(translate('home.deviceCount', { count: '{count}$&' })).toBe('{count}$& devices')
  expect(translate('tasks.monthSuffix')).toBe('')
  expect(translate('')).toBe('')
  expect(warned).not.toHaveBeenCalled()
  // Inherited names such as toString don't count as texts, thanks to Object.hasOwn. 'home' has no
  // dot, so slice(0, -1) looks for './hom.json'.
  for (const key of ['home.nothing', 'home.toString', 'constructor.name', 'home'])
    expect(translate(key)).toBe(key)
  expect(warned).toHaveBeenCalledTimes(4)
})

// The first number named in the text decides: created is 2, so the plural stands although skipped
// is 1. A title isn't all digits, so count decides there, and its " | " is filled in after the
// forms are split.
it.each([
  ['home.deviceCount', { count: 1 }, '1 device'],
  ['home.deviceCount', { count: '1' }, '1 device'],
  ['home.deviceCount', { count: 0 }, '0 devices'],
  ['equipmentForm.generateSuccess', { created: 2, skipped: 1 }, 'Generated 2 child items, skipped 1'],
  ['calendar.taskUnit', { count: 1 }, 'task'],
  ['calendar.taskUnit', {}, 'tasks'],
  [
    'notification.dispatch.batchCreated.title',
    { wo_title: 'Hall 1 | Crane', count: 1 },
    'Batch dispatch received: Hall 1 | Crane (1 sub-work order)',
  ],
])('counts in English: %s %o', async (key, params, text) => {
  await setLocale('en')
  expect(translate(key, params)).toBe(text)
})

it.each([
  ['EN_us', 'en'],
  ['ja_JP', 'ja'],
  ['zh_Hant_TW', 'zh-CN'],
  ['fr', 'zh-CN'],
  ['', 'zh-CN'],
])('takes %j for %s', (code, locale) => expect(normalizeLocale(code)).toBe(locale))

// The two 'ja' rows differ only in the key: zh goes before en, zh_CN does not.
describe('records in several languages', () => {
  it.each([
    ['zh-CN', { zh_CN: '泵', en: 'pump' }, '泵'],
    ['ja', { en: 'pump', zh: '泵' }, '泵'],
    ['ja', { en: 'pump', zh_CN: '泵' }, 'pump'],
    ['en', { 'en-us': 'pump' }, 'pump'],
    ['en', { en: '' }, 'other'],
    ['en', null, 'other'],
  ])('picks the text for %s out of %j', (locale, map, text) =>
    expect(pickLocalizedText(map, 'other', locale)).toBe(text),
  )

  it('draws an equipment with its words in the wanted language, else as they were sent', () => {
    const sent = {
      equipment_id: 'EQ-1',
      name: '吊车',
      name_i18n: { en: 'Crane' },
      type: { name: '起重机', name_i18n: { en: 'Lifting' } },
      location: { name: '一号厂房' },
    }
    expect([localizedEquipmentName(sent, 'en'), localizedEquipmentType(sent, 'en')]).toEqual([
      'Crane',
      'Lifting',
    ])
    expect(equipmentPlace(sent)).toBe('一号厂房')
    expect(localizedEquipmentType({ type: { name: '起重机' } }, 'en')).toBe('起重机')
    expect([equipmentTitle({ equipment_id: 'EQ-1' }), equipmentTitle(null)]).toEqual(['EQ-1', ''])
  })
})
