import type { SmartLabel } from '../../bridge/ai.ts'
import { useInsight } from '../insights/use-insight.ts'
import type { Conversation } from '../sync/use-conversation.ts'
import { CollapsedMessage } from './collapsed-message.tsx'
import { ConversationHeader } from './conversation-header.tsx'
import { ExpandedMessage } from './expanded-message.tsx'
import { FoldedMessages } from './folded-messages.tsx'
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
  const several = messages.length > 1
  return (
    <>
      <ConversationHeader
        subject={messages[0]?.subject || anchor.subject}
        important={insight?.source === 'claude' && insight.category === 'important'}
        labels={labels.filter(({ id }) => messages.some((message) => message.labels.includes(id)))}
        {...(several && { expandAll: { allOpen, toggle: toggleAll } })}
      />
      <div className="divide-y-[0.5px] divide-line">
        {items.map((item) =>
          item.kind === 'folded' ? (
            <FoldedMessages key={item.ids[0]} count={item.ids.length} onUnfold={unfold} />
          ) : (
            <article key={item.message.id} data-mail-id={item.message.id}>
              {item.expanded ? (
                <ExpandedMessage
                  row={item.message}
                  focus={item.message.id === anchor.id}
                  {...(several && { onCollapse: () => toggle(item.message.id) })}
                />
              ) : (
                <CollapsedMessage row={item.message} onExpand={() => toggle(item.message.id)} />
              )}
            </article>
          )
        )}
      </div>
    </>
  )
}
