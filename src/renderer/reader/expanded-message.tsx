import { accountById, useApp } from '../state/app.ts'
import type { MessageRow } from '../store/message-row.ts'
import { useMessage } from '../sync/use-conversation.ts'
import { AttachmentList } from './attachment-list.tsx'
import { MessageHeader } from './message-header.tsx'
import { ReaderBody } from './reader-body.tsx'

interface ExpandedMessageProps {
  readonly row: MessageRow
  readonly onCollapse?: () => void
}

/** An open message: who wrote it, what was found in it, and its text. */
export function ExpandedMessage({ row, onCollapse }: ExpandedMessageProps) {
  const message = useMessage(row.id)
  const account = useApp(({ accounts }) => accountById(accounts, row.accountId))
  return (
    <>
      <MessageHeader message={message ?? row} account={account} onCollapse={onCollapse} />
      {message && (
        <div className="flex flex-col gap-3 pt-1 pb-5">
          <AttachmentList message={message} />
          <ReaderBody message={message} />
        </div>
      )}
    </>
  )
}
