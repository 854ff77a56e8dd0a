/** What Chromium 92 and Safari 15.4 lack, the oldest browsers that the app runs in. Comes before everything else. */

interface Newer<T> {
  /** Missing only in Chromium 90 and 91, which `index.html` can't tell from 92. */
  at(index: number): T | undefined
  findLast(test: (value: T, index: number) => unknown): T | undefined
  findLastIndex(test: (value: T, index: number) => unknown): number
  toReversed(): T[]
  toSorted(compare?: (one: T, other: T) => number): T[]
  toSpliced(start: number, count: number, ...items: T[]): T[]
}

declare global {
  interface Array<T> extends Newer<T> {}
  interface ReadonlyArray<T> extends Newer<T> {}
}

export const ofArrays: Newer<unknown> & ThisType<unknown[]> = {
  at(index) {
    return this[index < 0 ? this.length + index : index]
  },
  findLast(test) {
    return this[this.findLastIndex(test)]
  },
  findLastIndex(test) {
    let at = this.length - 1
    while (at >= 0 && !test(this[at], at)) at--
    return at
  },
  toReversed() {
    // oxlint-disable-next-line unicorn/no-array-reverse -- the other is made here
    return this.slice().reverse()
  },
  toSorted(compare) {
    return this.slice().sort(compare)
  },
  toSpliced(...change) {
    const copy = this.slice()
    copy.splice(...change)
    return copy
  },
}

function add(functions: object, to: object): void {
  for (const [name, value] of Object.entries(functions)) {
    if (!(name in to)) Object.defineProperty(to, name, { value, configurable: true, writable: true })
  }
}
add(ofArrays, Array.prototype)
add({ hasOwn: (object: object, name: string) => Object.prototype.hasOwnProperty.call(object, name) }, Object)
