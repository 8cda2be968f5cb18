/*
 * Draws one lookup of the assistant as a line with an icon and a label. If it gave out mails that
 * the shown chat knows, the line is a button that unfolds them, and a click on a row opens that
 * mail. Otherwise it is plain text with nothing to press. Whether it is unfolded is kept in the
 * component alone.
 */
import { ChevronRight, ListTodo, type LucideIcon, MailOpen, Search, Wrench } from 'lucide-react'
import { useState } from 'react'
import { Avatar } from '../kit/avatar.tsx'
import { formatListTime } from '../kit/formats.ts'
import { displayName } from '../kit/people.ts'
import { FOCUS_RING, INNER_FOCUS_RING } from '../kit/styles.ts'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import type { MailRef } from '../store/assistant-chat.ts'
import { useAssistant } from './assistant-store.ts'
import type { TurnOf } from './chat.ts'
import { openMailFromChat } from './open-assistant.ts'

/**
 * A Map, as the name comes from the model: on a plain object, a name such as "constructor" would
 * find an inherited member instead of nothing.
 */
const ICONS = new Map<string, LucideIcon>([
  ['search_mail', Search],
  ['read_mail', MailOpen],
  ['list_todos', ListTodo]
])

const LINE = 'flex max-w-full items-center gap-2 self-start text-muted text-sm'

/** What was looked up, and on a click what that found. */
export function ToolStep({ turn: { name, label, refs, total = refs.length } }: { readonly turn: TurnOf<'tool'> }) {
  const known = useAssistant(({ chat }) => chat.mails)
  const [expanded, setExpanded] = useState(false)
  // A read mail has no list to unfold. Refs that the shown chat doesn't hold are left out, as
  // there would be no mail to draw.
  const found = name === 'read_mail' ? [] : refs.filter((ref) => ref in known)
  const Icon = ICONS.get(name) ?? Wrench
  // Shared by the plain and the unfolding form. The label is isolated in bdi, so that
  // right-to-left words in it can't reorder the count behind it.
  const line = (
    <>
      <Icon aria-hidden size={15} className="shrink-0" />
      <span className="truncate">
        <bdi>{label}</bdi>
        {name === 'search_mail' && ` · ${resultCount(refs.length, total)}`}
      </span>
    </>
  )
  if (found.length === 0) return <p className={LINE}>{line}</p>
  return (
    <div className="flex flex-col gap-2">
      <button
        type="button"
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
        className={`${LINE} rounded-sm hover:text-ink ${FOCUS_RING}`}
      >
        {line}
        <ChevronRight
          aria-hidden
          size={14}
          className={`shrink-0 transition-transform ${expanded ? 'rotate-90' : ''}`}
        />
      </button>
      {expanded && (
        <ul className="rounded-2xl border-[0.5px] border-line bg-surface p-1">
          {found.map((ref) => known[ref] && <MailRefRow key={ref} mail={known[ref]} />)}
        </ul>
      )}
    </div>
  )
}

/**
 * Gives "10 of 25" when more matched than were given out, otherwise "1 result", "4 results" or,
 * for zero, "no results". It counts all refs of the turn, not just those that can be unfolded.
 */
function resultCount(count: number, total: number): string {
  if (total > count) return `${count} of ${total}`
  return count === 1 ? '1 result' : `${count || 'no'} results`
}

/**
 * Opening a mail closes the assistant panel, and openMailFromChat reports its own failures, so the
 * promise can be dropped.
 */
function MailRefRow({ mail }: { readonly mail: MailRef }) {
  return (
    <li>
      <button
        type="button"
        onClick={() => void openMailFromChat(mail.mailId)}
        className={`flex h-10 w-full items-center gap-2.5 rounded-xl px-2.5 text-left text-sm hover:bg-fill ${INNER_FOCUS_RING}`}
      >
        <Avatar address={mail.from} size={24} />
        <span className="w-32 shrink-0 truncate font-medium">{displayName(mail.from)}</span>
        <span className="min-w-0 flex-1 truncate text-ink-secondary">{subjectOf(mail)}</span>
        <span className="shrink-0 text-ink-secondary text-xs tabular-nums">{formatListTime(mail.date)}</span>
      </button>
    </li>
  )
}
