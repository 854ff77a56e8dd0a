/** What the user hears of drafts. */
import { formatTime } from '@/utils/text/format'
import { translate } from '@/utils/i18n'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { showSizedToast } from '@/utils/text/sized-toast'
import { log } from '../log'
import type { Sending } from './sending'

const tell = (key: string, duration?: number) =>
  void showSizedToast({ title: translate(`inspection.${key}`), duration })

/** Also when nobody asked for the save: the screen would lie otherwise. */
export const tellNotSaved = (): void => tell('saveDraftFailed')

export const tellSubmittedElsewhere = (): void => tell('submittedElsewhere')

export const tellDenied = (error: unknown): void =>
  void showSizedToast(
    `${failureText(error, translate('common.noPermission'))}\n${translate('inspection.loadFailedHint')}`,
  )

export const tellCaughtUp = (): void =>
  void showSizedToast({ title: translate('inspection.offlineDataSynced'), icon: 'success', duration: 1800 })

/**
 * It is on the phone by now, and a server that takes its time keeps nobody from hearing so. `sending` is null when nobody
 * can be reached.
 */
export async function tellSaved(sending: Promise<Sending> | null, silent: boolean): Promise<void> {
  let word = 'draftSavedOffline'
  let reason = ''
  let isTold = false
  const tellMeanwhile = () => {
    isTold = true
    if (!silent) tell('draftSavedLocal', 1500)
  }
  const slow = setTimeout(tellMeanwhile, 3000)
  try {
    const how = await sending
    if (how === 'late') return
    if (how) word = ['sent', 'same'].includes(how) ? 'draftSavedAndSynced' : 'draftSavedLocal'
  } catch (error) {
    log('draft not sent:', error)
    const status = statusOf(error)
    // The sign-in screen is open by now, and has said why.
    if (status === 401) return
    if (isRefusal(status)) reason = failureText(error, '')
    else if (isTold) return
    if (status) word = 'draftSavedLocal'
  } finally {
    clearTimeout(slow)
  }
  if (silent) return
  if (reason) showSizedToast(`${translate(`inspection.${word}`)}: ${reason}`)
  else tell(word, 1500)
}

export interface Restored {
  builtIn?: boolean
  draft?: { savedAt: string }
  offline: boolean
  silent: boolean
}

/** At the top: the first buttons are about to be tapped. */
export function tellDraftRestored({ builtIn, draft, offline, silent }: Restored): void {
  const say = (key: string, duration?: number, time = '') =>
    void showSizedToast({ title: translate(`inspection.${key}`, { time }), duration, position: 'top' })
  if (builtIn) say('defaultTemplateLoaded')
  else if (offline) say('draftSavedOffline', 2200)
  else if (draft && !silent) {
    const time = formatTime(draft.savedAt, 'second', { empty: '' })
    say(time ? 'draftLoaded' : 'draftRestored', 2200, time)
  }
}
