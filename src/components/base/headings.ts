import { inject, provide, type InjectionKey } from 'vue'

const key: InjectionKey<number> = Symbol('level of headings')

/** The level of a title at this place. Screen readers list them: below the screen's own, none is left out. */
export const headingLevel = () => inject(key, 2)
/** The component has a heading of this level: the titles in it come one level below. */
export const belowHeading = (level: number) => provide(key, level + 1)
