import { useEffect, useRef } from 'react'
import type { SmartLabel } from '../../shared/insight.ts'
import { useInsight } from '../insights/digests/use-insight.ts'
import type { Conversation } from '../mailbox/use-conversation.ts'
import { useNow } from '../state/clock.ts'
import { useUi } from '../state/ui.ts'
import { CollapsedMessage } from './collapsed-message.tsx'
import { ConversationHeader } from './conversation-header.tsx'
import { ExpandedMessage } from './expanded-message.tsx'
import { FoldedMessages } from './folded-messages.tsx'
import { keepFocus } from './keep-focus.ts'
import { useOpenMessages } from './use-open-messages.ts'

interface ConversationViewProps {
  readonly conversation: Conversation
  readonly labels: readonly SmartLabel[]
}

/** A conversation from its first message to its newest. */
export function ConversationView({ conversation, labels }: ConversationViewProps) {
  const { anchor, messages } = conversation
  const { items, allOpen, toggle, unfold, toggleAll } = useOpenMessages(conversation)
  const insight = useInsight(anchor.id)
  const list = useRef<HTMLDivElement>(null)
  const chosen = useUi(({ chosenMailId }) => chosenMailId)
  const justOpened = useRef(true)
  useEffect(() => {
    if (chosen === anchor.id && !justOpened.current) {
      list.current?.querySelector(`[data-mail-id="${CSS.escape(chosen)}"]`)?.scrollIntoView()
    }
    justOpened.current = false
  }, [chosen, anchor.id])
  // The times of the messages tell how long ago they came.
  useNow()
  const several = messages.length > 1
  return (
    <>
      <ConversationHeader
        subject={messages[0]?.subject || anchor.subject}
        important={insight?.source === 'claude' && insight.category === 'important'}
        labels={labels.filter(({ id }) => messages.some((message) => message.labels.includes(id)))}
        {...(several && { expandAll: { allOpen, toggle: toggleAll } })}
      />
      <div ref={list} className="divide-y-[0.5px] divide-line">
        {items.map((item, index) => {
          const inPlace = (change: () => void) => () => keepFocus(list.current, index, change)
          if (item.kind === 'folded') {
            return <FoldedMessages key={item.ids[0]} count={item.ids.length} onUnfold={inPlace(unfold)} />
          }
          const { message, expanded } = item
          const onToggle = inPlace(() => toggle(message.id))
          return (
            <article key={message.id} data-mail-id={message.id}>
              {expanded ? (
                <ExpandedMessage
                  row={message}
                  focus={message.id === anchor.id}
                  {...(several && { onCollapse: onToggle })}
                />
              ) : (
                <CollapsedMessage row={message} onExpand={onToggle} />
              )}
            </article>
          )
        })}
      </div>
    </>
  )
}
