import { squashWhitespace } from '../../../shared/text.ts'

const CONTEXT_CHARS = 1200

/** What stands around selected words and helps to explain them. A long selection speaks for itself. */
export function contextAround(blockText: string, selectedText: string, max = CONTEXT_CHARS): string | undefined {
  const block = squashWhitespace(blockText)
  const selected = squashWhitespace(selectedText)
  if (block === '' || block === selected || selected.length > max / 2) return undefined
  if (block.length <= max) return block
  const centred = Math.max(0, block.indexOf(selected)) - Math.floor((max - selected.length) / 2)
  const start = Math.max(0, Math.min(centred, block.length - max))
  const end = start + max
  return `${start > 0 ? '…' : ''}${block.slice(start, end)}${end < block.length ? '…' : ''}`
}
