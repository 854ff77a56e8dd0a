/** Keeps ids and dates in one line: browsers break them after each hyphen. */
export const unbroken = (text: string): string => text.replace(/(\w-)(?=\w)/g, '$1\u2060')
