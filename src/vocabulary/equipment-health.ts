/** Health scores from 0 to 100. The popup judges more strictly than the cards of the equipment map. */
import { vocabulary } from './vocabulary'

const health = ([excellent, good, warning]: readonly [number, number, number]) =>
  vocabulary(
    {
      excellent: { tone: 'success' },
      good: { tone: 'info' },
      warning: { tone: 'amber' },
      danger: { tone: 'danger' },
    },
    {
      form(score) {
        const value = Number(score) || 0
        if (value >= excellent) return 'excellent'
        if (value >= good) return 'good'
        return value >= warning ? 'warning' : 'danger'
      },
      fallback: 'danger',
    },
  )

export const popupHealth = health([90, 75, 60])
export const cardHealth = health([80, 60, 40])
