import { useRef } from 'react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { accountById, useApp } from '../state/app.ts'
import type { MessageRow } from '../store/message-row.ts'
import { useMessage } from '../sync/use-conversation.ts'
import { AttachmentList } from './attachment-list.tsx'
import { CodeCard } from './code-card.tsx'
import { InviteCard } from './invite-card.tsx'
import { MessageHeader } from './message-header.tsx'
import { ReaderBody } from './reader-body.tsx'
import { useCameNear } from './use-came-near.ts'

interface ExpandedMessageProps {
  readonly row: MessageRow
  readonly onCollapse?: () => void
}

/** An open message. Until it comes near, it only keeps its place. */
export function ExpandedMessage(props: ExpandedMessageProps) {
  const place = useRef<HTMLDivElement>(null)
  return useCameNear(place) ? <OpenMessage {...props} /> : <div ref={place} className="h-64" />
}

/** Who wrote a message, what was found in it, and its text. */
function OpenMessage({ row, onCollapse }: ExpandedMessageProps) {
  const message = useMessage(row.id)
  const account = useApp(({ accounts }) => accountById(accounts, row.accountId))
  return (
    <>
      <MessageHeader message={message ?? row} account={account} onCollapse={onCollapse} />
      {message ? <MessageContent message={message} /> : <div className="h-48" />}
    </>
  )
}

function MessageContent({ message }: { readonly message: MailMessage }) {
  return (
    <div className="flex flex-col gap-3 pt-1 pb-5">
      <CodeCard message={message} />
      <InviteCard message={message} />
      <AttachmentList message={message} />
      <ReaderBody message={message} />
    </div>
  )
}
