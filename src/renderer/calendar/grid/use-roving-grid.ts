import { type KeyboardEvent, useState } from 'react'

interface Place {
  readonly column: number
  readonly row: number
}

const STEPS = new Map<string, Place>([
  ['ArrowLeft', { column: -1, row: 0 }],
  ['ArrowRight', { column: 1, row: 0 }],
  ['ArrowUp', { column: 0, row: -1 }],
  ['ArrowDown', { column: 0, row: 1 }],
  ['Home', { column: -Infinity, row: 0 }],
  ['End', { column: Infinity, row: 0 }]
])

/**
 * Makes a grid of buttons one stop of the Tab key, with the arrows moving inside. The element around them has
 * `data-roving`. Answers what the button at a place needs.
 */
export function useRovingGrid(columns: number, rows: number, initial: Place) {
  const [visited, setVisited] = useState<Place>()
  const within = ({ column, row }: Place): Place => ({
    column: Math.max(0, Math.min(column, columns - 1)),
    row: Math.max(0, Math.min(row, rows - 1))
  })
  const stop = nameOf(within(visited ?? initial))

  return (column: number, row: number) => ({
    'data-cell': nameOf({ column, row }),
    tabIndex: nameOf({ column, row }) === stop ? 0 : -1,
    onFocus: () => setVisited({ column, row }),
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = STEPS.get(event.key)
      if (!step || event.metaKey || event.ctrlKey || event.altKey) return
      // Also at the edge: the window takes an arrow that nobody claims for "next mail".
      event.preventDefault()
      const next = nameOf(within({ column: column + step.column, row: row + step.row }))
      event.currentTarget.closest('[data-roving]')?.querySelector<HTMLElement>(`[data-cell="${next}"]`)?.focus()
    }
  })
}

function nameOf({ column, row }: Place): string {
  return `${column} ${row}`
}
