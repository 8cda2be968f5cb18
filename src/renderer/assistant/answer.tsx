// biome-ignore-all lint/suspicious/noArrayIndexKey: an answer only ever grows at its end.
import { format } from 'date-fns'
import { Copy } from 'lucide-react'
import { useMemo } from 'react'
import { SparkleIcon } from '../kit/icons.tsx'
import { quietButton } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { answerParts, answerText, splitAnswer } from './answer-parts.ts'
import { type AssistantRun, useAssistant } from './assistant-store.ts'
import type { TurnOf } from './chat.ts'
import { copyAnswer } from './copy-answer.ts'
import { DraftCard } from './draft-card.tsx'
import { Caret, RichText } from './rich-text.tsx'

const PHASE_TEXT: Readonly<Record<AssistantRun['phase'], string>> = {
  thinking: 'Thinking…',
  searching: 'Searching your mail…',
  reading: 'Reading the email…',
  writing: 'Writing…'
}

/** A finished answer. One that only called a tool shows nothing. */
export function AssistantMessage({ turn }: { readonly turn: TurnOf<'assistant'> }) {
  const mails = useAssistant(({ chat }) => chat.mails)
  // Later turns change nothing about it; a mail that has got another id does.
  const accounts = useApp(({ accounts }) => accounts)
  const parts = useMemo(
    () => answerParts({ ...useAssistant.getState().chat, mails }, turn.id, accounts),
    [mails, turn.id, accounts]
  )
  if (parts.length === 0) return null
  return (
    <article className="flex flex-col gap-3">
      {parts.map((part, partIndex) =>
        part.kind === 'text' ? (
          <RichText key={partIndex} text={part.text} />
        ) : (
          <DraftCard key={partIndex} part={part} place={{ turnId: turn.id, partIndex }} />
        )
      )}
      <div className="-mt-2 flex items-center gap-2 text-muted text-xs">
        <time className="tabular-nums">{format(turn.at, 'h:mm a')}</time>
        {turn.stopped && <span>Stopped</span>}
        <button type="button" className={quietButton} onClick={() => void copyAnswer(answerText(turn.text))}>
          <Copy aria-hidden size={13} />
          Copy
        </button>
      </div>
    </article>
  )
}

/** What the assistant is doing, and its answer as far as that has come. */
export function RunStatus({ run: { phase, streamed } }: { readonly run: AssistantRun }) {
  if (streamed === '') {
    return (
      <p className="flex items-center gap-2 text-muted">
        <span className="animate-pulse text-accent-ink">
          <SparkleIcon size={17} />
        </span>
        {PHASE_TEXT[phase]}
      </p>
    )
  }
  const parts = splitAnswer(streamed, true)
  return (
    // A screen reader hears the answer once it is whole, and not each word again.
    <div aria-live="off" className="flex flex-col gap-3">
      {parts.length === 0 && <Caret />}
      {parts.map((part, index) =>
        part.kind === 'text' ? (
          <RichText key={index} text={part.text} caret={index === parts.length - 1} />
        ) : (
          <DraftCard key={index} part={part} />
        )
      )}
    </div>
  )
}
