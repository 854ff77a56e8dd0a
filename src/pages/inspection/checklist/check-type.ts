const spellings: Record<string, string> = {
  number: 'numeric',
  string: 'text',
  boolean: 'select',
  boolean_pass: 'select',
  bool: 'select',
  pass_fail: 'select',
}

/** How an item is answered, also one that comes from an old draft and was never read as a whole. */
export function getCheckType(item: { check_type?: unknown; kind?: unknown; type?: unknown }): string {
  const word = String(item.check_type || item.kind || item.type || 'select').toLowerCase()
  return Object.hasOwn(spellings, word) ? spellings[word]! : word
}
