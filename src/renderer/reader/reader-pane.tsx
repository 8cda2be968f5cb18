import { MailSearch } from 'lucide-react'
import { type FocusEvent, useState } from 'react'
import { useCompose } from '../composer/compose-store.ts'
import { Composer } from '../composer/composer.tsx'
import { EMAIL_MIN_HEIGHT } from '../composer/composer-height.ts'
import { useLabels } from '../insights/labels/use-labels.ts'
import { EmptyNote } from '../kit/empty-note.tsx'
import { isTyping } from '../kit/is-typing.ts'
import { READER_PLACE } from '../kit/pane-widths.ts'
import { INNER_FOCUS_RING } from '../kit/styles.ts'
import { type Conversation, useConversation } from '../mailbox/use-conversation.ts'
import { useUi } from '../state/ui.ts'
import { useAutoMarkRead } from './auto-mark-read.ts'
import { ConversationView } from './conversation-view.tsx'
import { ReaderToolbar } from './reader-toolbar.tsx'
import { ReplyButtons } from './reply-buttons.tsx'
import { toolbarMessage } from './toolbar-message.ts'

const NO_LABELS = [] as const

/** The open conversation and the draft that is being written. */
export function ReaderPane() {
  const conversation = useShownConversation()
  const hasDraft = useCompose(({ draft }) => draft !== null)
  const layout = useCompose(({ layout }) => layout)
  const labels = useLabels() ?? NO_LABELS
  const replyTarget = useAutoMarkRead(conversation)

  const message = conversation ? toolbarMessage(conversation) : undefined
  const covered = hasDraft && layout === 'expanded'
  return (
    <section aria-label="Reader" style={READER_PLACE} className="flex flex-1 flex-col" onFocus={keepKeyboard}>
      <ReaderToolbar message={message} replyTarget={replyTarget} onRemoved={() => useUi.getState().selectAdjacent(1)} />
      <div className="relative flex min-h-0 flex-1 flex-col">
        {conversation && (
          <div
            key={conversation.key}
            data-reader-scroll
            tabIndex={-1}
            style={{ minHeight: hasDraft ? EMAIL_MIN_HEIGHT : 0 }}
            // Out of sight it stays laid out, at its least height: a higher one could move the place that was reached.
            // The reply buttons float over its end.
            className={`overflow-y-auto ${hasDraft ? '' : 'scroll-pb-20'} ${INNER_FOCUS_RING} ${covered ? 'invisible absolute inset-x-0 h-0' : 'flex-1'}`}
          >
            <div className={`mx-auto max-w-[980px] px-8 ${hasDraft ? 'pb-6' : 'pb-24'}`}>
              <ConversationView conversation={conversation} labels={labels} />
            </div>
          </div>
        )}
        {message && !hasDraft && <ReplyButtons message={message} replyTarget={replyTarget} />}
        {conversation === null && (!hasDraft || layout === 'minimized') && <EmptyReader />}
        <Composer fill={!conversation} />
      </div>
    </section>
  )
}

/**
 * Whoever clicks a button goes on reading, or writing. With the keyboard on it, the space bar would press it again:
 * delete the next mail, or fold what has just opened. The Tab key still goes on from there.
 */
function keepKeyboard(event: FocusEvent<HTMLElement, HTMLElement>): void {
  const { target, relatedTarget, currentTarget } = event
  if (!target.matches('button:active:not(.select-text)')) return
  if (relatedTarget && currentTarget.contains(relatedTarget) && isTyping(relatedTarget)) {
    relatedTarget.focus({ preventScroll: true })
  } else target.blur()
}

/** Until the chosen conversation is read, the one before it stays, or the pane would flicker with each step. */
function useShownConversation(): Conversation | null | undefined {
  const chosen = useConversation(useUi(({ selectedMailId }) => selectedMailId))
  const [shown, setShown] = useState(chosen)
  if (chosen !== undefined && chosen !== shown) setShown(chosen)
  return chosen ?? shown
}

function EmptyReader() {
  return (
    <EmptyNote icon={MailSearch} className="flex-1">
      Select a message to read
    </EmptyNote>
  )
}
