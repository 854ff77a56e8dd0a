/*
 * Holds the message files of the three languages against each other, with Chinese as the
 * yardstick. A missing file counts as empty, so it fails against one with texts.
 */
import { describe, expect, it } from 'vitest'

const files = import.meta.glob<Record<string, string>>('./*/*.json', { eager: true, import: 'default' })
const namespaces = [...new Set(Object.keys(files).map((path) => path.split('/')[2]))]

/**
 * "{count} item | {count} items" yields its key with {count} once.
 */
const placeholders = (texts: Record<string, string>) =>
  Object.entries(texts).flatMap(([key, text]) =>
    text
      .split(/(?<=.) \| /)
      .map((form) => [key, ...(form.match(/\{\w+\}/g) ?? []).sort()].join(' '))
      // The forms for one and for many hold the same.
      .filter((form, position, forms) => form !== forms[position - 1]),
  )

describe('message catalogue', () => {
  it.each(namespaces)('%s has the same keys and placeholders in every language', (name) => {
    const [zh, en, ja] = ['zh-CN', 'en', 'ja'].map((locale) => placeholders(files[`./${locale}/${name}`] ?? {}))
    expect(en).toEqual(zh)
    expect(ja).toEqual(zh)
  })
})
