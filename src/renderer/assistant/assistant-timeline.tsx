/*
 * Draws the chat as a scrolling log: the past turns, the mails waiting for the next question, then
 * the run, an error or what the user might do next. All of it comes from `useAssistant`, and the
 * buttons act through `askQuestion`, `retryAssistant` and `removePending`. A streaming answer
 * changes the run but not the turns, so the earlier turns are kept in memoised components and only
 * the status at the end is drawn anew.
 */
import { format, isSameDay } from 'date-fns'
import { CircleAlert } from 'lucide-react'
import { Fragment, memo, useRef } from 'react'
import { isPelliwickQuotaError, openQuotaSubscriptionPrompt } from '../insights/ai-quota.ts'
import { dayGroup } from '../kit/formats.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { INNER_FOCUS_RING, pillTinted } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { useNow } from '../state/clock.ts'
import type { ChatTurn } from '../store/assistant-chat.ts'
import { AssistantMessage, RunStatus } from './answer.tsx'
import { askQuestion, retryAssistant } from './ask.ts'
import { useAssistant } from './assistant-store.ts'
import { ChatMailCard } from './chat-mail-card.tsx'
import { removePending } from './chats.ts'
import { focusMessageBox } from './message-box.ts'
import { ToolStep } from './tool-step.tsx'
import { useStickToBottom } from './use-stick-to-bottom.ts'

const MAIL_SUGGESTIONS = ['Summarize this email', 'What do I need to do?', 'Draft a reply', 'Find related emails']
const GENERAL_SUGGESTIONS = [
  'Find unread emails from this week',
  'What are my open schedules?',
  'Find emails with attachments'
]

/** The chat from its first question to what is happening now. */
export function AssistantTimeline() {
  const { id, turns } = useAssistant(({ chat }) => chat)
  const pending = useAssistant(({ pending }) => pending)
  const run = useAssistant(({ run }) => run)
  const error = useAssistant(({ error }) => error)
  const area = useRef<HTMLDivElement>(null)
  // The key is the chat's id with that of its last question. It stays the same while an answer
  // streams, so a user who has scrolled up is left there, and changes with a new question or
  // another chat, which brings the view back to the end.
  const onScroll = useStickToBottom(area, `${id} ${turns.findLast(({ role }) => role === 'user')?.id}`)
  const fresh = turns.length === 0
  // A chat without turns may already have mails waiting. It then gets a day chip and suggestions
  // about a mail instead of the welcome and the general ones.
  const empty = fresh && pending.length === 0
  // The notice for an error has its own button to try again, so the separate one shows only
  // without an error. It needs a last turn that isn't the assistant's, as after a question that
  // was stopped before any text came.
  return (
    <div ref={area} onScroll={onScroll} className={`min-h-0 flex-1 overflow-y-auto ${INNER_FOCUS_RING}`}>
      <div
        key={id}
        role="log"
        className={`mx-auto flex min-h-full max-w-[760px] flex-col gap-4 px-8 pt-1 pb-6 ${empty ? 'justify-center' : ''}`}
      >
        {empty && <Welcome />}
        {fresh && !empty && <DayChip />}
        <Turns turns={turns} />
        {pending.map((mail) => (
          <ChatMailCard
            key={mail.mailId}
            mail={mail}
            onRemove={() => {
              // Comes first, because the button that was clicked goes away with the card and would
              // take the focus with it.
              focusMessageBox()
              removePending(mail.mailId)
            }}
          />
        ))}
        {run && <RunStatus run={run} />}
        {error !== null && !run && <ErrorNotice message={error} />}
        {error === null && !run && !fresh && turns.at(-1)?.role !== 'assistant' && <RetryButton />}
        {fresh && !run && <Suggestions aboutMail={!empty} />}
      </div>
    </div>
  )
}

/** Apart, so that a streaming answer doesn't draw all earlier ones again with each word. */
const Turns = memo(function Turns({ turns }: { readonly turns: readonly ChatTurn[] }) {
  return turns.map((turn, index) => {
    // A chip goes above the first turn and above each turn from another day than the one before
    // it. With turns at 23:50, 23:55 and 00:05, the first and the third get one.
    const before = turns[index - 1]
    return (
      <Fragment key={turn.id}>
        {!(before && isSameDay(before.at, turn.at)) && <DayChip at={turn.at} />}
        <TurnView turn={turn} />
      </Fragment>
    )
  })
})

/**
 * Skips turns whose object is the same as before, so a new turn doesn't draw the others again.
 * This holds as long as a turn is replaced and not changed in place.
 */
const TurnView = memo(function TurnView({ turn }: { readonly turn: ChatTurn }) {
  if (turn.role === 'assistant') return <AssistantMessage turn={turn} />
  if (turn.role === 'tool') return <ToolStep turn={turn} />
  // What remains is a user's turn: its mails stand above the question, and the text keeps its line
  // breaks.
  return (
    <>
      {turn.attachments.map((mail) => (
        <ChatMailCard key={mail.ref} mail={mail} />
      ))}
      <p
        dir="auto"
        className="wrap-anywhere max-w-[85%] select-text self-end whitespace-pre-wrap rounded-[20px] bg-fill-strong px-4 py-2 text-[15px] leading-relaxed"
      >
        {turn.text}
      </p>
    </>
  )
})

/**
 * Without `at` it stands for today, as in a chat that has mails but no turns yet. `useNow`
 * supplies the time to compare with, so a chip can go from Today to Yesterday while the panel
 * stays open.
 */
function DayChip({ at }: { readonly at?: number }) {
  const now = useNow()
  // Groups other than these two are too coarse for a chat and are replaced by the date, in the
  // form `Mon, Jan 5`.
  const group = dayGroup(at ?? now, now)
  return (
    <p className="self-center rounded-full bg-fill px-3 py-1 text-muted text-xs">
      {group === 'Today' || group === 'Yesterday' ? group : format(at ?? now, 'EEE, MMM d')}
    </p>
  )
}

function Welcome() {
  return (
    <div className="flex flex-col items-center gap-3 pb-2 text-center">
      <span className="grid size-14 place-items-center rounded-full bg-accent-soft text-accent-ink">
        <SparkleIcon size={28} />
      </span>
      <h2 className="font-semibold text-lg">Ask Pelliwick AI about your email</h2>
      <p className="max-w-[420px] text-muted leading-relaxed">
        It can find emails, explain them, list your schedules and draft replies. Searches run on this device; your
        question, the emails you add and the ones it finds or opens to answer are sent to Pelliwick AI.
      </p>
    </div>
  )
}

/**
 * A click asks the question at once, together with the pending mails, and leaves the text in the
 * message box alone.
 */
function Suggestions({ aboutMail }: { readonly aboutMail: boolean }) {
  return (
    <div className={`flex flex-wrap gap-2 ${aboutMail ? '' : 'justify-center'}`}>
      {(aboutMail ? MAIL_SUGGESTIONS : GENERAL_SUGGESTIONS).map((question) => (
        <button key={question} type="button" className={pillTinted} onClick={() => askQuestion(question)}>
          {question}
        </button>
      ))}
    </div>
  )
}

function ErrorNotice({ message }: { readonly message: string }) {
  // Decided from the message and the account, since the store keeps an error as plain text. Only a
  // quota error gets the button to upgrade; trying again is offered for both kinds.
  const isQuota = useApp(({ ai }) => isPelliwickQuotaError(message, ai))
  return (
    <div role="alert" className="flex items-center gap-2.5 rounded-2xl bg-danger-soft py-2 pr-2 pl-4">
      <CircleAlert aria-hidden size={17} className="shrink-0 text-danger" />
      <p className="wrap-anywhere flex-1 select-text">{message}</p>
      {isQuota && (
        <button type="button" className={pillTinted} onClick={() => openQuotaSubscriptionPrompt('assistant', message)}>
          Upgrade plan
        </button>
      )}
      <RetryButton />
    </div>
  )
}

/**
 * Needs no check for a run, as `retryAssistant` does nothing during one or in an empty chat.
 */
function RetryButton() {
  return (
    <button type="button" className={`${pillTinted} self-start`} onClick={retryAssistant}>
      Try again
    </button>
  )
}
