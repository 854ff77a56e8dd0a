/**
 * Lists two suppliers, each with an id, name and short code.
 */
export const suppliers = [
  { id: 'SUP-1', name: '华工起重机械', code: 'HG' },
  { id: 'SUP-2', name: '申安电梯服务', code: 'SA' },
]
