/*
 * Shows a mail that the assistant has drafted, first while it streams in and then as a finished
 * card. The presence of a place decides between the two: without it, the card shows a caret and a
 * waiting title; with it, DraftEnd adds the checks and the buttons. DraftEnd weighs the draft
 * against the chat before its turn, and warns of recipients that didn't turn up there and of other
 * mails that were read. Opening in Compose passes on the place rather than the draft itself.
 */
import { Copy, PenLine, Reply, TriangleAlert } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { displayName } from '../kit/people.ts'
import { pillPrimary, quietButton } from '../kit/styles.ts'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import { useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import type { MailRef } from '../store/assistant-chat.ts'
import { replySubject } from '../store/subjects.ts'
import { addressesSeen, chatBefore, otherMailsConsulted, unverifiedRecipients } from './answer-context.ts'
import { draftText } from './answer-draft.ts'
import type { DraftPart } from './answer-parts.ts'
import { useAssistant } from './assistant-store.ts'
import { composeFromDraft } from './compose-from-draft.ts'
import { copyAnswer } from './copy-answer.ts'
import { Caret } from './rich-text.tsx'
import { useRecipient } from './use-recipient.ts'

/** Where a draft stands in the chat. */
interface DraftPlace {
  /**
   * Also marks how far back the chat is looked at for the two notices.
   */
  readonly turnId: string
  readonly partIndex: number
}

/** A mail that the assistant wrote; without a place it is still being written. */
export function DraftCard({ part, place }: { readonly part: DraftPart; readonly place?: DraftPlace }) {
  const { draft, replyTo } = part
  // Called for new mails too, since a hook can't be skipped; without a mail to answer it gives
  // undefined. It counts only where the draft's own "to" is empty.
  const recipient = useRecipient(replyTo)
  const Icon = replyTo ? Reply : PenLine
  const finished = replyTo ? `Reply to ${displayName(replyTo.from)}` : 'New email'
  return (
    <section
      aria-label="Draft"
      className="flex flex-col gap-3 rounded-[20px] border-[0.5px] border-line bg-surface p-4"
    >
      <h2 className="flex items-center gap-2 font-semibold">
        <Icon aria-hidden size={16} className="shrink-0 text-accent-ink" />
        <span className="truncate">{place ? finished : 'Writing a draft…'}</span>
      </h2>
      <dl className="grid select-text grid-cols-[auto_1fr] gap-x-4 gap-y-1 border-line border-b-[0.5px] pb-3 text-sm">
        <Field name="To" value={draft.to || recipient} hint="Add the recipient in Compose" />
        {draft.cc !== '' && <Field name="Cc" value={draft.cc} />}
        {draft.bcc !== '' && <Field name="Bcc" value={draft.bcc} />}
        <Field name="Subject" value={replyTo ? replySubject(replyTo.subject) : draft.subject} hint="No subject yet" />
      </dl>
      <p dir="auto" className="wrap-anywhere select-text whitespace-pre-wrap text-[15px] leading-relaxed">
        {draft.body}
        {!place && <Caret />}
      </p>
      {place && <DraftEnd part={part} {...place} />}
    </section>
  )
}

interface FieldProps {
  readonly name: string
  /**
   * Undefined and the empty string are treated alike: both bring up the hint, muted and in
   * italics.
   */
  readonly value: string | undefined
  /** Stands in for an empty value. */
  readonly hint?: string
}

function Field({ name, value, hint }: FieldProps) {
  return (
    <>
      <dt className="text-muted">{name}</dt>
      <dd className={`wrap-anywhere ${value ? '' : 'text-muted italic'}`}>{value || hint}</dd>
    </>
  )
}

/** What to check before sending, and the ways on. */
function DraftEnd({ part: { draft, replyTo }, turnId, partIndex }: DraftPlace & { readonly part: DraftPart }) {
  const chat = useAssistant(({ chat }) => chat)
  const accounts = useApp(({ accounts }) => accounts)
  // Goes through the earlier chat, so the result is kept until one of the inputs changes. Both
  // checks share the same earlier part of the chat, which leaves out what came later.
  const { unverified, consulted } = useMemo(() => {
    const before = chatBefore(chat, turnId)
    const ownEmails = accounts.map(({ email }) => email)
    return {
      unverified: unverifiedRecipients(draft, addressesSeen(before, ownEmails)),
      consulted: consultedNotice(otherMailsConsulted(before, replyTo?.mailId))
    }
  }, [chat, turnId, accounts, draft, replyTo])
  // The failure is caught here because the click handler doesn't wait for the promise; it would
  // otherwise go unhandled.
  const open = () =>
    composeFromDraft(turnId, partIndex).catch((error) => toastError(error, 'Could not open the draft.'))
  return (
    <>
      {unverified.length > 0 && (
        <Notice>{`Not in the emails Pelliwick AI read: ${unverified.join(', ')}. Check the address before sending.`}</Notice>
      )}
      {consulted && <Notice>{consulted}</Notice>}
      <div className="flex items-center gap-2">
        <button type="button" className={pillPrimary} onClick={open}>
          Open in Compose
        </button>
        <button type="button" className={quietButton} onClick={() => void copyAnswer(draftText(draft))}>
          <Copy aria-hidden size={14} />
          Copy
        </button>
      </div>
    </>
  )
}

/**
 * Names the first mail and counts the rest: three mails give its subject "and 2 more", a single
 * one just the subject. An empty list gives undefined, and DraftEnd then draws no notice.
 */
function consultedNotice([first, ...others]: readonly MailRef[]): string | undefined {
  if (!first) return undefined
  const more = others.length > 0 ? ` and ${others.length} more` : ''
  return `Written after reading other emails (“${subjectOf(first)}”${more}). Check that it shares nothing private.`
}

/**
 * The paragraph is a flex row, so text mixed with elements would fall apart into separate columns.
 * Both uses pass one plain string.
 */
function Notice({ children }: { readonly children: ReactNode }) {
  return (
    <p className="wrap-anywhere flex select-text gap-2 rounded-xl bg-warning/12 px-3 py-2 text-sm">
      <TriangleAlert aria-hidden size={15} className="mt-0.5 shrink-0 text-warning" />
      {children}
    </p>
  )
}
