import { failure } from '@/platform/failures'
import { loading } from '@/platform/loading'
import * as pages from '@/platform/pages'
import { translate } from '@/utils/i18n'

const patience = 8000

/** Says that the way is being looked up, but not for long. Whoever leaves the screen meanwhile isn't led on. */
export async function lookUp<T>(asked: Promise<T>): Promise<T> {
  const end = loading(translate('common.loading'))
  const offs = [end]
  const givenUp = new Promise<never>((_, giveUp) => {
    const timer = setTimeout(() => giveUp(failure('timeout')), patience)
    offs.push(
      () => clearTimeout(timer),
      pages.whenTopCloses(() => giveUp(failure('cancelled'))),
    )
  })
  return Promise.race([asked, givenUp]).finally(() => offs.forEach((off) => off()))
}
