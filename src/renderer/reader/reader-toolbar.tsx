import { Clock, Ellipsis, Maximize2, Minimize2, Tag, X } from 'lucide-react'
import { useRef } from 'react'
import { AssistantButton } from '../assistant/assistant-button.tsx'
import { isFoldedAway, useCompose } from '../composer/compose-store.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { ToolbarGroup } from '../kit/toolbar-group.tsx'
import { useIsWide } from '../kit/use-is-wide.ts'
import { forward, reply, replyAll } from '../mail-actions/answer.ts'
import { archive, trash } from '../mail-actions/move.ts'
import { star } from '../mail-actions/star.ts'
import { closeMessage } from '../state/close-message.ts'
import { useUi } from '../state/ui.ts'
import type { MessageRow } from '../store/message-row.ts'
import { LabelItems } from './label-items.tsx'
import { MoreItems } from './more-items.tsx'
import { SnoozeItems } from './snooze-items.tsx'
import { ActionButton, hasWideBar, ToolbarButton, ToolbarMenu } from './toolbar-button.tsx'

/** In a narrower bar there is no room for "Reply all", which two other places offer, too. */
const REPLY_ALL_MIN_WIDTH = 640

interface ReaderToolbarProps {
  /** Stands for the open conversation; absent while there is none. */
  readonly message: MessageRow | undefined
  /** The message that is answered. */
  readonly replyTarget: MessageRow | undefined
  /** Called before the conversation leaves the list. */
  readonly onRemoved: () => void
}

/** What can be done with the open conversation. */
export function ReaderToolbar({ message, replyTarget, onRemoved }: ReaderToolbarProps) {
  const bar = useRef<HTMLElement>(null)
  const mailId = useUi(({ selectedMailId }) => selectedMailId)
  const isWide = useIsWide(bar, REPLY_ALL_MIN_WIDTH)
  return (
    <header
      ref={bar}
      className={`drag-region flex h-[68px] shrink-0 items-center pr-window-controls pl-4 ${hasWideBar() ? 'gap-3' : 'gap-2'}`}
    >
      <PaneGroup hasConversation={message !== undefined} />
      <AnswerGroup message={message} replyTarget={replyTarget} isWide={isWide} />
      <FileGroup message={message} onRemoved={onRemoved} />
      <ToolbarMenu
        button={
          <IconButton label="More actions" glass size={hasWideBar() ? 'lg' : 'md'} disabled={!message}>
            <Ellipsis size={19} />
          </IconButton>
        }
      >
        {message && <MoreItems message={message} onRemoved={onRemoved} />}
      </ToolbarMenu>
      <AssistantButton mailId={mailId} className={`ml-auto ${hasWideBar() ? '' : 'size-9'}`} />
    </header>
  )
}

function PaneGroup({ hasConversation }: { readonly hasConversation: boolean }) {
  const hasMail = useUi(({ selectedMailId }) => selectedMailId !== null)
  const expanded = useUi(({ readerExpanded }) => readerExpanded)
  const isWriting = useCompose((state) => state.draft !== null && !isFoldedAway(state))
  return (
    <ToolbarGroup label="Reader">
      <ToolbarButton label="Close (Esc)" disabled={!hasMail || isWriting} onClick={closeMessage}>
        <X size={18} />
      </ToolbarButton>
      <ToolbarButton
        label={expanded ? 'Show mail list' : 'Expand reader'}
        disabled={!hasConversation && !expanded}
        onClick={useUi.getState().toggleReaderExpanded}
        // The list has no room beside the reader then, whatever is chosen.
        className="max-[903px]:hidden"
      >
        {expanded ? <Minimize2 size={16} /> : <Maximize2 size={16} />}
      </ToolbarButton>
    </ToolbarGroup>
  )
}

interface AnswerGroupProps extends Pick<ReaderToolbarProps, 'message' | 'replyTarget'> {
  readonly isWide: boolean
}

function AnswerGroup({ message, replyTarget, isWide }: AnswerGroupProps) {
  const canReplyAll = useCanReplyAll(replyTarget)
  return (
    <ToolbarGroup label="Answer">
      <ActionButton action={reply} message={message} />
      {/* It never goes away: where "Archive" was, whoever clears a list by mouse would meet "Delete". */}
      {isWide && <ActionButton action={replyAll} message={canReplyAll ? message : undefined} />}
      <ActionButton action={forward} message={message} />
    </ToolbarGroup>
  )
}

function FileGroup({ message, onRemoved }: Pick<ReaderToolbarProps, 'message' | 'onRemoved'>) {
  const starred = message?.flags.flagged ?? false
  return (
    <ToolbarGroup label="File">
      {hasWideBar() && (
        <ToolbarMenu
          button={
            <ToolbarButton label="Smart labels" disabled={!message}>
              <Tag size={17} className="text-accent-ink" />
            </ToolbarButton>
          }
        >
          {message && <LabelItems message={message} />}
        </ToolbarMenu>
      )}
      <ActionButton action={star} message={message} active={starred} aria-pressed={starred}>
        <star.icon size={18} {...(starred && { className: 'text-warning', fill: 'currentColor' })} />
      </ActionButton>
      <ActionButton action={archive} message={message} />
      {hasWideBar() && (
        <ToolbarMenu
          button={
            <ToolbarButton label="Snooze" disabled={!message}>
              <Clock size={18} />
            </ToolbarButton>
          }
        >
          {message && <SnoozeItems message={message} onRemoved={onRemoved} />}
        </ToolbarMenu>
      )}
      <ActionButton action={trash} message={message} />
    </ToolbarGroup>
  )
}
