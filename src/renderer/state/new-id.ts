/** What an id can be the id of. */
export type IdPrefix = 'chat' | 'turn' | 'ask' | 'draft' | 'att' | 'todo' | 'label' | 'reply'

export function newId(prefix?: IdPrefix): string {
  const id = globalThis.crypto?.randomUUID?.() ?? `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`
  return prefix ? `${prefix}_${id}` : id
}
