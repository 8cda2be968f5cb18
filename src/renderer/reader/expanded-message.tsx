import { useRef } from 'react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { useInsight } from '../insights/digests/use-insight.ts'
import { useMailTodos } from '../insights/todos.ts'
import { ErrorBoundary } from '../kit/error-boundary.tsx'
import { useMessage } from '../mailbox/use-conversation.ts'
import { accountById, useApp } from '../state/app.ts'
import type { MessageRow } from '../store/message-row.ts'
import { AttachmentList } from './attachment-list.tsx'
import { CodeCard } from './code-card.tsx'
import { InviteCard } from './invite-card.tsx'
import { MailError } from './mail-error.tsx'
import { MailSummary } from './mail-summary.tsx'
import { MailTodos } from './mail-todos.tsx'
import { MessageHeader } from './message-header.tsx'
import { ReaderBody } from './reader-body.tsx'
import { useCameNear } from './use-came-near.ts'

interface ExpandedMessageProps {
  readonly row: MessageRow
  /** It is the message that was chosen in the list. */
  readonly focus: boolean
  readonly onCollapse?: () => void
}

/** An open message. Until it comes near, it only keeps its place. */
export function ExpandedMessage(props: ExpandedMessageProps) {
  const place = useRef<HTMLDivElement>(null)
  return useCameNear(place) ? <OpenMessage {...props} /> : <div ref={place} className="h-64" />
}

/** Who wrote a message, what was found in it, and its text. One that can't be shown leaves the others in sight. */
function OpenMessage({ row, focus, onCollapse }: ExpandedMessageProps) {
  const message = useMessage(row.id)
  const account = useApp(({ accounts }) => accountById(accounts, row.accountId))
  return (
    <>
      <MessageHeader message={message ?? row} account={account} onCollapse={onCollapse} />
      <ErrorBoundary fallback={(retry) => <MailError onRetry={retry} />}>
        {message ? <MessageContent message={message} focus={focus} /> : <div className="h-48" />}
      </ErrorBoundary>
    </>
  )
}

interface MessageContentProps {
  readonly message: MailMessage
  readonly focus: boolean
}

function MessageContent({ message, focus }: MessageContentProps) {
  const insight = useInsight(message.id)
  const todos = useMailTodos(message.id)
  return (
    <div className="flex flex-col gap-3 pt-1 pb-5">
      <CodeCard message={message} />
      <MailSummary message={message} insight={insight} focus={focus} />
      {todos && <MailTodos todos={todos} />}
      <InviteCard message={message} />
      <AttachmentList message={message} />
      <ReaderBody message={message} insight={insight} />
    </div>
  )
}
