import { Video } from 'lucide-react'
import { useRef, useState } from 'react'
import type { RsvpStatus } from '../../bridge/mail.ts'
import type { CalendarInvite, MailMessage } from '../../shared/mail-message.ts'
import { formatEventRange } from '../kit/formats.ts'
import { CalendarBadge } from '../kit/icons.tsx'
import { linkTitle } from '../kit/link-title.ts'
import { FOCUS_RING, linkButton, pillTinted } from '../kit/styles.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { cardClass } from './card-class.ts'
import { useLaterNews } from './later-news.ts'
import { meetingBrand } from './meeting-brand.ts'
import { confirmOrganizer, respondToInvite } from './respond-to-invite.ts'

interface Answer {
  readonly status: RsvpStatus
  readonly label: string
  /** Once it is the answer given. */
  readonly given: string
}

const ANSWERS: readonly Answer[] = [
  { status: 'accepted', label: 'Yes', given: 'Accepted' },
  { status: 'tentative', label: 'Maybe', given: 'Maybe' },
  { status: 'declined', label: 'No', given: 'Declined' }
]

/** The meeting that a mail invites to, and the user's answer to it. */
export function InviteCard({ message }: { readonly message: MailMessage }) {
  const { calendar: invite } = message
  const method = invite?.method.toUpperCase()
  if (!invite || method === 'CANCEL') return null
  const { source, join } = meetingBrand(invite.meetingUrl)
  return (
    <section aria-label="Invitation" className={`${cardClass} flex gap-3.5`}>
      <CalendarBadge size={32} day={new Date(invite.start).getDate()} />
      <div className="min-w-0 flex-1">
        <p className="font-semibold text-accent-ink text-xs">{source}</p>
        <h2 dir="auto" className="wrap-anywhere select-text font-semibold text-base">
          {invite.title}
        </h2>
        <InviteDetails invite={invite} />
        {method === 'REQUEST' && <LaterNews message={message} invite={invite} />}
        {(method === 'REQUEST' || invite.meetingUrl) && (
          <div className="mt-3.5 flex flex-wrap gap-2">
            {method === 'REQUEST' && <InviteAnswers message={message} invite={invite} />}
            {invite.meetingUrl && <JoinButton address={invite.meetingUrl}>{join}</JoinButton>}
          </div>
        )}
      </div>
    </section>
  )
}

function InviteDetails({ invite: { start, end, allDay, location, organizer } }: { readonly invite: CalendarInvite }) {
  const details = [
    ['When', formatEventRange(start, end, allDay)],
    ['Where', location],
    ['Organizer', organizer && [organizer.name?.trim(), organizer.email].filter(Boolean).join(' · ')]
  ] as const
  return (
    <dl className="mt-2 grid select-text grid-cols-[auto_1fr] gap-x-4 gap-y-1 text-sm">
      {details.map(
        ([term, detail]) =>
          detail && (
            <div key={term} className="contents">
              <dt className="text-muted">{term}</dt>
              <dd className="wrap-anywhere">{detail}</dd>
            </div>
          )
      )}
    </dl>
  )
}

interface InvitationProps {
  readonly message: MailMessage
  readonly invite: CalendarInvite
}

/** Nobody should promise to come to a meeting that has been moved or cancelled since. */
function LaterNews({ message, invite }: InvitationProps) {
  const later = useLaterNews(message)
  if (!later?.calendar) return null
  const { method, start, end, allDay } = later.calendar
  if (method !== 'CANCEL' && start === invite.start && end === invite.end) return null
  return (
    <button
      type="button"
      onClick={() => {
        useUi.getState().selectMail(later.id)
        // It may be the message under which the conversation was opened.
        document.querySelector(`article[data-mail-id="${CSS.escape(later.id)}"]`)?.scrollIntoView()
      }}
      className={`mt-2 whitespace-normal! text-left text-sm ${linkButton}`}
    >
      {method === 'CANCEL'
        ? 'A later email cancels this meeting.'
        : `A later email moves this meeting to ${formatEventRange(start, end, allDay)}.`}
    </button>
  )
}

function InviteAnswers({ message, invite }: InvitationProps) {
  const [sending, setSending] = useState<RsvpStatus | null>(null)
  const busy = useRef(false)
  const answer = async (status: RsvpStatus) => {
    // The question about the organizer leaves the window at work, this card with it.
    if (busy.current) return
    busy.current = true
    try {
      if (!(await confirmOrganizer(message))) return
      setSending(status)
      await respondToInvite(message, status)
    } finally {
      busy.current = false
      setSending(null)
    }
  }
  return ANSWERS.map(({ status, label, given }) => {
    const isGiven = (sending ?? invite.status) === status
    return (
      <button
        key={status}
        type="button"
        aria-pressed={isGiven}
        disabled={sending !== null}
        onClick={() => void answer(status).catch(toastError)}
        className={`h-8 min-w-16 rounded-full px-3.5 font-medium transition-colors disabled:opacity-50 ${FOCUS_RING} ${isGiven ? 'bg-accent-soft text-accent-ink' : 'bg-fill enabled:hover:bg-fill-strong'}`}
      >
        {sending === status ? '…' : isGiven ? given : label}
      </button>
    )
  })
}

function JoinButton({ address, children }: { readonly address: string; readonly children: string }) {
  return (
    <button
      type="button"
      title={linkTitle(address)}
      onClick={() => void getBridge().system.openExternal(address).catch(toastError)}
      className={`${pillTinted} ml-auto`}
    >
      <Video aria-hidden size={17} />
      {children}
    </button>
  )
}
