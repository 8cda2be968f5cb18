import { useEffect, useMemo } from 'react'
import { sameEmail } from '../../shared/email-address.ts'
import { settledMarks } from '../mail-actions/read-mark.ts'
import { answerableMessages } from '../mailbox/conversations.ts'
import type { Conversation } from '../mailbox/use-conversation.ts'
import { accountById, useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { markOpenedRead } from '../sync/set-flags.ts'

/** Shorter looks, as when stepping through the list, leave mail unread. */
export const MARK_READ_DELAY_MS = 800
/** Of a message that shows less, the reply buttons leave no more than the sender in sight. */
const LEAST_IN_SIGHT = 160

/** What others have sent into the shown conversation since it was opened. */
let arrivals: ReadonlySet<string> = new Set()

export function unseenAnswers(): ReadonlySet<string> {
  return new Set([...arrivals].filter((id) => !settledMarks.has(id) && isUnseen(id)))
}

/**
 * Marks what is unread in a conversation as read once it has been on screen for a moment. Returns the newest that has
 * been seen: the one that is answered.
 */
export function useAutoMarkRead(conversation: Conversation | null | undefined): MessageRow | undefined {
  const accounts = useApp(({ accounts }) => accounts)
  const key = conversation?.key
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes meanwhile stays apart.
  const opened = useMemo(() => new Set(conversation?.messages.map(({ id }) => id)), [key])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a conversation that is left is forgotten.
  useEffect(() => () => settledMarks.clear(), [key])

  useEffect(() => {
    if (!conversation) return
    const messages = [...conversation.messages, ...conversation.repeats]
    for (const { id, flags } of messages) if (flags.seen) settledMarks.add(id)
    // A list, or a copy to oneself, brings one's own letters too.
    const own = accountById(accounts, conversation.anchor.accountId)?.email ?? ''
    const fromOthers = messages.filter(({ from }) => !sameEmail(from.email, own))
    arrivals = new Set(fromOthers.map(({ id }) => id)).difference(opened)
    if (messages.every(({ id }) => settledMarks.has(id))) return
    // Until all are read: scrolling brings the others into sight, and so does a draft that is closed.
    const timer = setInterval(() => {
      const unread = messages.filter(({ id }) => !settledMarks.has(id) && !isUnseen(id))
      for (const { id } of unread) settledMarks.add(id)
      if (unread.length > 0) markOpenedRead(unread).catch(toastError)
    }, MARK_READ_DELAY_MS)
    return () => clearInterval(timer)
  }, [conversation, opened, accounts])

  if (!conversation) return undefined
  const { anchor, messages } = conversation
  return answerableMessages(anchor, messages, accounts).findLast(({ id, flags }) => flags.seen || opened.has(id))
}

/**
 * The reader doesn't go to what comes meanwhile: further down, nobody has seen it before they scroll there, and behind
 * another window before they come back.
 */
function isUnseen(id: string): boolean {
  return arrivals.has(id) && (!document.hasFocus() || isBelow(id))
}

/** Whether a message begins further down than one can read it. */
function isBelow(id: string): boolean {
  const area = document.querySelector('[data-reader-scroll]')
  const message = area?.querySelector(`article[data-mail-id="${CSS.escape(id)}"]`)
  return (
    !!area && !!message && message.getBoundingClientRect().top > area.getBoundingClientRect().bottom - LEAST_IN_SIGHT
  )
}
