/*
 * Emits one event three times to listeners that stop themselves, throw or stay, and checks who
 * heard what.
 */
import { expect, it, vi } from 'vitest'
import * as bus from './bus'

it('reaches every listener before it returns, whatever they do', () => {
  const problem = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  const stop = bus.on('locale-changed', (locale) => {
    heard.push(`first ${locale}`)
    // `off` stores a new array while `emit` walks the old one, so the listener behind this one
    // isn't skipped.
    stop()
    throw new Error('broken')
  })
  bus.once('locale-changed', (locale) => heard.push(`once ${locale}`))
  bus.on('locale-changed', (locale) => heard.push(`always ${locale}`))
  bus.emit('locale-changed', 'en')
  bus.emit('locale-changed', 'ja')
  bus.off('locale-changed')
  bus.emit('locale-changed', 'en')
  expect(heard).toEqual(['first en', 'once en', 'always en', 'always ja'])
  expect(problem).toHaveBeenCalledOnce()
})
