import { memo } from 'react'
import { shownSubject } from '../../shared/shown-subject.ts'
import { useAiSummary } from '../insights/digests/ai-summaries.ts'
import { Avatar } from '../kit/avatar.tsx'
import { CheckMark } from '../kit/marks.tsx'
import { listCounterpart } from '../kit/people.ts'
import { INNER_FOCUS_RING } from '../kit/styles.ts'
import { rowHasFiles } from '../mailbox/conversations.ts'
import {
  FilesMark,
  Flags,
  RowNames,
  type RowProps,
  rowAttributes,
  rowTint,
  SummaryLine,
  Time,
  UnreadDot
} from './mail-row.tsx'
import { PointedRow } from './row-actions.tsx'
import { useRowConversation } from './row-conversation.ts'

/** A mail with its subject and the AI's summary, or else the beginning of its text. */
export const MailCard = memo(function MailCard(props: RowProps) {
  const { message, selectMode = false, checked = false, outgoing = false } = props
  const conversation = useRowConversation(message, outgoing)
  const summary = useAiSummary(message.id)
  const { seen } = message.flags
  return (
    <PointedRow
      row={message}
      withStar
      place="right-3 bottom-2.5"
      disabled={selectMode}
      className="border-[0.5px] border-line bg-surface shadow-soft"
    >
      <button
        {...rowAttributes(props)}
        className={`flex min-h-[140px] w-full flex-col gap-2 rounded-2xl p-4 pl-5 text-left ${INNER_FOCUS_RING} ${rowTint(props)}`}
      >
        <span className="flex w-full items-center gap-2.5">
          {selectMode ? <CheckMark checked={checked} /> : !seen && <UnreadDot className="top-7" />}
          <Avatar address={listCounterpart(message, outgoing).address} size={28} />
          <RowNames {...conversation} seen={seen} />
          <Flags row={message} />
          {rowHasFiles(message) && <FilesMark />}
          <Time date={message.date} />
        </span>
        <span dir="auto" className={`line-clamp-2 break-words leading-snug ${seen ? '' : 'font-semibold'}`}>
          {shownSubject(conversation.subject)}
        </span>
        {summary ? (
          <span dir="auto" className="w-full whitespace-pre-line break-words text-muted">
            <SummaryLine text={summary.join('\n')} />
          </span>
        ) : (
          <span dir="auto" className="line-clamp-2 break-words text-muted">
            {message.snippet}
          </span>
        )}
      </button>
    </PointedRow>
  )
})
