import { cutText } from '../../shared/text.ts'
import { formatReaderTime } from '../kit/formats.ts'
import { displayName } from '../kit/people.ts'
import type { QuotedMessage } from './compose-draft.ts'

/** More than three lines hold. The page must not lay out a whole thread to show its beginning. */
const SHOWN_CHARS = 1000

interface QuotedMailProps {
  readonly quoted: QuotedMessage
  /** The mail itself is out of sight, so a few of its lines help. */
  readonly block: boolean
}

/** Reminds of what the message will quote. */
export function QuotedMail({ quoted, block }: QuotedMailProps) {
  // Apart, or an Arabic name would draw the digits of the time to its other side.
  const head = (
    <>
      <bdi>{displayName(quoted.from)}</bdi> · {formatReaderTime(quoted.date)}
    </>
  )
  const text = cutText(quoted.text, SHOWN_CHARS)
  if (!block) {
    return (
      <p className="mt-3 flex gap-1 text-muted text-sm">
        <span className="max-w-full shrink-0 truncate">{head}</span>
        <span className="truncate text-left">{text}</span>
      </p>
    )
  }
  return (
    <blockquote className="mt-3 border-line border-l-2 pl-3 text-muted text-sm">
      <p className="font-medium">{head}</p>
      <p dir="auto" className="line-clamp-3 whitespace-pre-wrap">
        {text}
      </p>
    </blockquote>
  )
}
