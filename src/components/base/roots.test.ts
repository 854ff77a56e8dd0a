/*
 * Reads the source of the views as text and looks for classes that stand both on the root tag of a
 * building block and on a plain element of a view that uses it.
 */
import { expect, test } from 'vitest'

const files = import.meta.glob<string>('../../**/*.vue', { query: '?raw', import: 'default', eager: true })
const tags = /^( *)<([\w-]+)((?:[^>"]|"[^"]*")*)>/gm

/** The tags of a view, with the classes that they always have. */
const tagsOf = (source: string) =>
  [...source.slice(source.indexOf('<template>')).matchAll(tags)].map(([, indent, name, rest]) => ({
    isRoot: indent === '  ',
    name: name!,
    classes: / class="([^"]+)"/.exec(rest!)?.[1]!.split(' ') ?? [],
  }))

test('no view styles a building block together with an element of its own', () => {
  // A name without a view in this folder, such as `div`, gives no classes.
  const rootOf = (name: string) =>
    tagsOf(files[`./${name}.vue`] ?? '').flatMap((tag) => (tag.isRoot ? tag.classes : []))
  const clashes = Object.entries(files).flatMap(([file, source]) => {
    const all = tagsOf(source)
    const own = new Set(all.filter(({ name }) => /^[a-z]/.test(name)).flatMap(({ classes }) => classes))
    return all.flatMap(({ name }) =>
      rootOf(name)
        .filter((one) => own.has(one))
        .map((one) => `${file}: .${one} of ${name}`),
    )
  })
  expect(clashes).toEqual([])
})
