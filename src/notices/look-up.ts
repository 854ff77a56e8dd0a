import { failure } from '@/platform/failures'
import { loading } from '@/platform/messages/loading'
import { patience } from '@/platform/patience'
import * as pages from '@/platform/screens/pages'
import { translate } from '@/utils/i18n'
import { within } from '@/utils/within'

/** Says that the way is being looked up, but not for long. Whoever leaves the screen meanwhile isn't led on. */
export async function lookUp<T>(asked: Promise<T>): Promise<T> {
  const offs = [loading(translate('common.loading'))]
  const left = new Promise<never>((_, giveUp) => {
    offs.push(pages.whenTopCloses(() => giveUp(failure('cancelled'))))
  })
  return within(patience, Promise.race([asked, left])).finally(() => offs.forEach((off) => off()))
}
