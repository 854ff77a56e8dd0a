/*
 * Sends alert objects with differing field names through readAlert and checks what comes out: the
 * tone and the percentage that follow from stock and least stock, the defaults for what wasn't
 * sent, and the order by time.
 */
import { expect, test } from 'vitest'
import { newestFirst, ratioText, readAlert, severityOf, tagOf } from './alert'

test.each([
  [{ current_qty: 1, threshold_min_qty: 5 }, 'critical', '20%'],
  [{ current_stock: 3, min_stock: 6 }, 'warning', '50%'],
  [{ current_qty: 0, current_stock: 9, threshold_min_qty: 0 }, 'critical', '0%'],
  [{ current_qty: 3 }, 'low', '300%'],
  [{ current_qty: 'many', min_stock: 4 }, 'critical', '0%'],
])('%o is %s at %s', (sent, tone, ratio) => {
  const alert = readAlert(sent)
  expect([severityOf(alert).tone, tagOf(alert).tone, ratioText(alert)]).toEqual([tone, tone, ratio])
})

test('an alert is active until told otherwise, and linked also to a request without an id', () => {
  expect(readAlert({})).toMatchObject({ status: 'active', name: '-', request: null })
  expect(readAlert({ linked_pr: {} }).request).toEqual({ id: '', status: '' })
})

test('the newest come first, those without a time last', () => {
  // 08:00+08:00 is midnight UTC, so 2 is eight hours older than 3. 1 and 4 have no time and keep
  // the order in which they came.
  const alerts = ['', '2026-03-01T08:00:00+08:00', '2026-03-01T08:00:00Z', ''].map((created_at, index) =>
    readAlert({ id: index + 1, created_at }),
  )
  expect(newestFirst(alerts).map(({ id }) => id)).toEqual(['3', '2', '1', '4'])
})
