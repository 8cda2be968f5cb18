/** As many rows as can be read or written in one go without a pause that anyone notices. */
const ROWS_AT_ONCE = 200

/** Cuts a list into pieces, in order. */
export function slicesOf<Item>(items: readonly Item[], size = ROWS_AT_ONCE): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size)
  )
}
