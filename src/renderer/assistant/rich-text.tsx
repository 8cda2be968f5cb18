// biome-ignore-all lint/suspicious/noArrayIndexKey: an answer only ever grows at its end.
import { Mail } from 'lucide-react'
import { Fragment, useMemo } from 'react'
import { displayName } from '../kit/people.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import { useAssistant } from './assistant-store.ts'
import { cap } from './chat.ts'
import { openMailFromChat } from './open-assistant.ts'
import { type Inline, parseRichText } from './rich-text-blocks.ts'

const MAX_CHIP_CHARS = 26

/** The words of an answer. With `caret` more are coming. */
export function RichText({ text, caret = false }: { readonly text: string; readonly caret?: boolean }) {
  const blocks = useMemo(() => parseRichText(text), [text])
  const lastLine = blocks.at(-1)?.lines.at(-1)
  return (
    <div className="wrap-anywhere flex select-text flex-col gap-3 text-[15px] leading-relaxed">
      {blocks.map(({ kind, lines }, index) => {
        const [Block, Line, look] = LOOKS[kind]
        return (
          <Block key={index} dir="auto" className={look}>
            {lines.map((line, position) => (
              <Line key={position} className={Line === 'span' ? 'block' : undefined}>
                <Inlines inlines={line} />
                {caret && line === lastLine && <Caret />}
              </Line>
            ))}
          </Block>
        )
      })}
    </div>
  )
}

const LOOKS = {
  paragraph: ['p', 'span', ''],
  bullets: ['ul', 'li', 'list-disc space-y-1 ps-6 marker:text-muted'],
  numbers: ['ol', 'li', 'list-decimal space-y-1 ps-6 marker:text-muted']
} as const

export function Caret() {
  return <span aria-hidden className="ml-0.5 inline-block h-[1.05em] w-0.5 animate-pulse bg-accent align-text-bottom" />
}

function Inlines({ inlines }: { readonly inlines: readonly Inline[] }) {
  return inlines.map((inline, index) => {
    if (inline.kind === 'citation') return <Citation key={index} reference={inline.ref} />
    if (inline.kind === 'text') return <Fragment key={index}>{inline.text}</Fragment>
    return (
      <strong key={index} className="font-semibold">
        {inline.text}
      </strong>
    )
  })
}

/** A reference that the model made up shows nothing. */
function Citation({ reference }: { readonly reference: string }) {
  const mail = useAssistant(({ chat }) => chat.mails[reference])
  if (!mail) return null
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
