/** The checklist of an order for which the server has none. */
import { translate } from '@/utils/i18n'
import type { CheckType, ChecklistItem } from './item'

/**
 * Options are keys of texts, not the texts themselves; the template puts "inspection." before them
 * and translates.
 */
interface BuiltIn {
  check_type: CheckType
  options?: string[]
  required?: boolean
  /**
   * Also becomes the category_id. "default" is the id that groupedChecklist puts last, so the
   * basic checks are shown after the record and the confirmation.
   */
  category: 'default' | 'record' | 'confirm'
}

const categories = { default: 'catBasicCheck', record: 'catRecord', confirm: 'catConfirm' }

/**
 * The position decides both the id and the texts: the photo entry at index 4 becomes item 5 and
 * reads defaultItem5Name and defaultItem5Standard. Inserting or moving an entry shifts the ids and
 * text keys of those behind it.
 */
const builtIn: BuiltIn[] = [
  { check_type: 'select', options: ['normal', 'abnormal'], required: true, category: 'default' },
  {
    check_type: 'select',
    options: ['normal', 'abnormal', 'optionStopped'],
    required: true,
    category: 'default',
  },
  { check_type: 'select', options: ['optionGood', 'optionNeedRepair', 'optionNA'], category: 'default' },
  { check_type: 'select', options: ['optionClean', 'optionNeedClean'], category: 'default' },
  { check_type: 'photo', category: 'record' },
  { check_type: 'text', category: 'record' },
  { check_type: 'signature', required: true, category: 'confirm' },
]

/** Its texts are those of the current language, and stay so in what is stored and sent. */
export function getDefaultChecklistTemplate(): ChecklistItem[] {
  return builtIn.map(({ check_type, options = [], required = false, category }, index) => {
    const name = translate(`inspection.defaultItem${index + 1}Name`)
    return {
      item_id: index + 1,
      name,
      title: name,
      check_type,
      options: options.map((key) => translate(`inspection.${key}`)),
      standard: translate(`inspection.defaultItem${index + 1}Standard`),
      required,
      result_value: '',
      notes: '',
      remark: '',
      photos: [],
      category_id: category,
      category_name: translate(`inspection.${categories[category]}`),
      _show_remark: false,
    }
  })
}
