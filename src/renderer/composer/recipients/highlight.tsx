import { foldedPattern } from '../../kit/fold.ts'

interface HighlightProps {
  readonly text: string
  readonly query: string
}

/** The text with the first place where the query stands in bold. */
export function Highlight({ text, query }: HighlightProps) {
  const found = query === '' ? null : foldedPattern(query).exec(text)
  if (!found) return text
  const end = found.index + found[0].length
  return (
    <>
      {text.slice(0, found.index)}
      <b className="font-semibold">{found[0]}</b>
      {text.slice(end)}
    </>
  )
}
