// biome-ignore-all lint/suspicious/noArrayIndexKey: an answer only ever grows at its end.
import { Mail } from 'lucide-react'
import { memo } from 'react'
import { displayName } from '../kit/people.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import { useAssistant } from './assistant-store.ts'
import { cap } from './chat.ts'
import { openMailFromChat } from './open-assistant.ts'
import { type Inline, parseInline, parseRichText } from './rich-text-blocks.ts'

/**
 * The chip doesn't wrap, so a long sender's name has to be cut to fit into a line of text.
 */
const MAX_CHIP_CHARS = 26

interface TextProps {
  readonly text: string
  /** More is coming. */
  readonly caret?: boolean
}

/** The words of an answer. */
export const RichText = memo(function RichText({ text, caret = false }: TextProps) {
  // The whole text is parsed anew whenever it grows. Line is given just strings and booleans, so
  // its memo can skip the lines that came out the same; a freshly parsed object as a prop would
  // defeat that.
  const blocks = parseRichText(text)
  return (
    <div className="wrap-anywhere flex select-text flex-col gap-3 text-[15px] leading-relaxed">
      {blocks.map(({ kind, lines }, index) => {
        const [Block, look] = LOOKS[kind]
        // A point below an item of a numbered list.
        const inset = kind === 'bullets' && /^\s/.test(lines[0] ?? '') ? 'ms-6' : ''
        // The caret belongs to the last line of the last block. With three lines there it is
        // position 2; in the other blocks it is -1, which no line has.
        const caretAt = caret && index === blocks.length - 1 ? lines.length - 1 : -1
        return (
          // A list that a point below one of its items has cut in two goes on counting.
          <Block
            key={index}
            dir="auto"
            className={`${look} ${inset}`}
            {...(kind === 'numbers' && { start: firstNumber(lines) })}
          >
            {lines.map((line, position) => (
              <Line key={position} text={line} inList={kind !== 'paragraph'} caret={position === caretAt} />
            ))}
          </Block>
        )
      })}
    </div>
  )
})

/**
 * parseInt skips leading blanks and stops at the dot or bracket, so "3. Pay" gives 3. Only the
 * first item's number is read; the browser counts on from it.
 */
function firstNumber([line = '']: readonly string[]): number {
  return Number.parseInt(line, 10)
}

/**
 * Headings have no look of their own: they are parsed as paragraphs, and parseInline makes their
 * words bold.
 */
const LOOKS = {
  paragraph: ['p', ''],
  bullets: ['ul', 'list-disc space-y-1 ps-6 marker:text-muted'],
  numbers: ['ol', 'list-decimal space-y-1 ps-6 marker:text-muted']
} as const

export function Caret() {
  return <span aria-hidden className="ml-0.5 inline-block h-[1.05em] w-0.5 animate-pulse bg-accent align-text-bottom" />
}

/** While an answer streams, only its last line is drawn again. */
const Line = memo(function Line({ text, caret, inList }: TextProps & { readonly inList: boolean }) {
  // A paragraph keeps its line breaks by drawing each line as a block-level span; as plain inline
  // spans they would run together.
  const Element = inList ? 'li' : 'span'
  return (
    <Element className={inList ? undefined : 'block'}>
      {parseInline(text).map((inline, index) => (
        <InlineView key={index} inline={inline} />
      ))}
      {caret && <Caret />}
    </Element>
  )
})

function InlineView({ inline }: { readonly inline: Inline }) {
  if (inline.kind === 'citation') return <Citation reference={inline.ref} />
  // Plain words are returned as a string, which React escapes, so markup in an answer shows up as
  // text.
  return inline.kind === 'bold' ? <strong className="font-semibold">{inline.text}</strong> : inline.text
}

/** A reference that the model made up shows nothing. */
function Citation({ reference }: { readonly reference: string }) {
  const mail = useAssistant(({ chat }) => chat.mails[reference])
  if (!mail) return null
  // Can be empty, in which case the chip falls back on the subject.
  const name = displayName(mail.from)
  return (
    <button
      type="button"
      title={`${subjectOf(mail)} · ${name}`}
      onClick={() => void openMailFromChat(mail.mailId)}
      className={`mx-0.5 inline-flex h-[22px] items-center gap-1 whitespace-nowrap rounded-full bg-accent-soft px-2 align-[-1px] font-medium text-accent-ink text-xs hover:underline ${FOCUS_RING}`}
    >
      <Mail aria-hidden size={12} />
      {cap(name || mail.subject, MAX_CHIP_CHARS)}
    </button>
  )
}
