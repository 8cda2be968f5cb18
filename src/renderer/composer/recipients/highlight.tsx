interface HighlightProps {
  readonly text: string
  readonly query: string
}

/** The text with the first place where the query stands in bold. */
export function Highlight({ text, query }: HighlightProps) {
  const start = query === '' ? -1 : text.toLowerCase().indexOf(query.toLowerCase())
  if (start === -1) return text
  const end = start + query.length
  return (
    <>
      {text.slice(0, start)}
      <b className="font-semibold">{text.slice(start, end)}</b>
      {text.slice(end)}
    </>
  )
}
