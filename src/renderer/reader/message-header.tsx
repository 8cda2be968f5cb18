import type { MouseEvent } from 'react'
import type { MailAddress } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { shortenText } from '../../shared/text.ts'
import { Avatar } from '../kit/avatar.tsx'
import { formatReaderTime } from '../kit/formats.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { NameLine } from '../kit/name-line.tsx'
import { displayName, formatAddress } from '../kit/people.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { reply } from '../mail-actions/answer.ts'
import { toastError } from '../state/toast-error.ts'
import { MessageMenu } from './message-menu.tsx'
import { respond } from './respond.ts'
import { senderLine } from './sender-line.ts'

/** More than fits into a tooltip on any system. */
const MAX_TOOLTIP_LENGTH = 1000

interface MessageHeaderProps {
  readonly message: MailMessage
  /** The mailbox that it came to. */
  readonly account?: MailAccount | undefined
  readonly onCollapse?: (() => void) | undefined
}

/** Who wrote an open message, to whom and when, and what can be done with it. */
export function MessageHeader({ message, account, onCollapse }: MessageHeaderProps) {
  const sender = <NameLine {...senderLine(message)} />
  const address = formatAddress(message.from)
  const collapse = (event: MouseEvent<HTMLElement>) => {
    // Its text can be selected, so a press takes the keyboard here, and the space bar would press it again.
    if (event.detail > 0) event.currentTarget.blur()
    if (!isSelecting(event)) onCollapse?.()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a larger target for the button inside, which has the keys.
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above.
    <div
      onClick={(event) => isOnRow(event) && collapse(event)}
      className={`flex items-center gap-3 py-3 ${onCollapse ? 'cursor-pointer' : ''}`}
    >
      <Avatar address={message.from} size={40} />
      <div className="min-w-0 flex-1">
        {onCollapse ? (
          <button
            type="button"
            aria-expanded
            title={address}
            onClick={collapse}
            className={`block max-w-full cursor-pointer select-text rounded-sm text-left font-semibold ${FOCUS_RING}`}
          >
            {sender}
          </button>
        ) : (
          <p title={address} className="w-fit max-w-full select-text font-semibold">
            {sender}
          </p>
        )}
        <Recipients message={message} account={account} />
      </div>
      <time className="shrink-0 text-muted text-xs tabular-nums">{formatReaderTime(message.date)}</time>
      <div className="flex shrink-0">
        <IconButton label={reply.label} size="sm" onClick={() => void respond(message, 'reply').catch(toastError)}>
          <reply.icon size={17} />
        </IconButton>
        <MessageMenu message={message} />
      </div>
    </div>
  )
}

/** The first recipient by name, the others by their number. */
function Recipients({ message: { to, cc }, account }: Pick<MessageHeaderProps, 'message' | 'account'>) {
  const recipients = [...to, ...cc]
  const own: MailAddress | undefined = account && { name: account.displayName, email: account.email }
  const recipient = to[0] ?? own
  if (!recipient) return null
  const everyone = recipients.length > 0 ? recipients : [recipient]
  return (
    <p
      title={shortenText(everyone.map(formatAddress).join(', '), MAX_TOOLTIP_LENGTH)}
      className="flex select-text text-muted text-sm"
    >
      <span className="truncate">{`To: ${displayName(recipient)} · ${recipient.email}`}</span>
      {recipients.length > 1 && <span className="shrink-0 whitespace-pre">{` +${recipients.length - 1}`}</span>}
    </p>
  )
}

/** Not on a control of the row, nor in the menu of one. */
function isOnRow({ target, currentTarget }: MouseEvent<HTMLElement>): boolean {
  return target instanceof Element && currentTarget.contains(target) && !target.closest('button, a')
}

/** Selecting text ends with a click, too. A key that presses a button is none. */
function isSelecting({ detail }: MouseEvent): boolean {
  return detail > 0 && window.getSelection()?.isCollapsed === false
}
