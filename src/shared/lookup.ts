/** The table's own entry: a key from outside, such as "constructor", never finds what every object inherits. */
export function lookup<Value>(table: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(table, key) ? table[key] : undefined
}
