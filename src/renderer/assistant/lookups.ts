/*
 * Runs the lookups that the model asks for, and turns each outcome into a text for the model and a
 * short label for the user. runAssistantTool hands the call to dispatch, which picks the search,
 * the reading of one mail or the list of schedules. Searches and schedules have withRefs give
 * their mails references, and a read resolves such a reference through chat.mails. The caller must
 * therefore go on with the returned chat, or a later read won't know the references just given
 * out.
 */
import { format } from 'date-fns'
import { MAX_ASSISTANT_TOOL_RESULT_CHARS } from '../../shared/ai-limits.ts'
import { ASSISTANT_TOOLS } from '../../shared/assistant-tools.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import type { SmartLabel } from '../../shared/insight.ts'
import { squashWhitespace } from '../../shared/text.ts'
import type { ToolCall } from '../../shared/tool-call.ts'
import { formatAddress } from '../kit/people.ts'
import { visibleAttachments } from '../kit/visible-attachments.ts'
import { findMail } from '../mailbox/lookup/find-mail.ts'
import { findTodos } from '../mailbox/lookup/find-todos.ts'
import { withoutCode, withoutStoredCode } from '../mailbox/lookup/hide-code.ts'
import {
  folderName,
  NO_MATCH_NOTE,
  PARTIAL_MATCH_NOTE,
  previewOf,
  quoted,
  readLabel,
  searchLabel,
  subjectOf,
  todosLabel
} from '../mailbox/lookup/lookup-words.ts'
import { capText, mailText } from '../mailbox/lookup/mail-text.ts'
import type { MailSearchResult } from '../mailbox/lookup/search-mail.ts'
import type { AssistantChat, MailRef } from '../store/assistant-chat.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { Todo } from '../store/todo.ts'
import { findMessage, isUnderway } from '../sync/mail-underway.ts'
import { type TurnOf, withRefs } from './chat.ts'
import { isRef } from './citations.ts'

/**
 * Bounds the mail's own text; runAssistantTool caps the whole result once more, with its heading
 * lines.
 */
const MAX_READ_CHARS = 10_000
const MAX_PREVIEW_CHARS = 200
const MAX_TODOS = 30
const MOVING_NOTE = '(This email is being moved to another folder. Its text can be read again in a moment.)'

export interface ToolOutcome {
  /** With the references that the lookup gave out. */
  readonly chat: AssistantChat
  readonly turn: Pick<TurnOf<'tool'>, 'name' | 'result' | 'label' | 'refs' | 'total'>
}

/**
 * What a single lookup answers. The optional fields are filled in by runAssistantTool: without a
 * chat the given one stays, and without refs the list is empty.
 */
interface Finding {
  readonly result: string
  readonly label: string
  readonly chat?: AssistantChat
  readonly refs?: readonly string[]
  readonly total?: number
}

/** Looks up what the model asks for. Never fails: it is told what went wrong, and may try something else. */
export async function runAssistantTool(chat: AssistantChat, call: ToolCall): Promise<ToolOutcome> {
  // As dispatch is async, whatever is thrown inside it arrives here as a rejection. The finding
  // made here carries no chat, so a failed lookup leaves the chat as it was.
  const finding = await dispatch(chat, call).catch((error: unknown): Finding => {
    console.error('[pelliwick] assistant lookup failed', error)
    const result = 'The lookup failed because the local mailbox could not be read. Answer without it.'
    return { result, label: 'Lookup failed' }
  })
  const { label, refs = [], total } = finding
  const result = capText(finding.result, MAX_ASSISTANT_TOOL_RESULT_CHARS)
  // An empty name becomes "unknown". The total is left out where a lookup has none, and ToolStep
  // then counts the refs instead.
  return {
    chat: finding.chat ?? chat,
    turn: { name: call.name || 'unknown', result, label, refs, ...(total !== undefined && { total }) }
  }
}

async function dispatch(chat: AssistantChat, { name, arguments: args }: ToolCall): Promise<Finding> {
  switch (name) {
    case 'search_mail':
      return searchTool(chat, args)
    case 'read_mail':
      return readTool(chat, args.ref)
    case 'list_todos':
      // The model may write the boolean as a string. Anything else, a missing argument included,
      // means open schedules only.
      return todosTool(chat, args.include_done === true || args.include_done === 'true')
    default:
      return {
        // Without an example of a call: the model would repeat it in its answer, and the user see it.
        result: `Unknown tool ${JSON.stringify(name)}. The tools are ${ASSISTANT_TOOLS.join(', ')}.`,
        label: 'Tried an unknown lookup'
      }
  }
}

async function searchTool(chat: AssistantChat, args: ToolCall['arguments']): Promise<Finding> {
  // The first screen has no use for the library that checks the arguments.
  const { parseSearchArgs } = await import('../mailbox/lookup/search-args.ts')
  const parsed = parseSearchArgs(args)
  // The parser's message goes to the model as the result, so that it can correct its arguments and
  // ask again.
  if ('error' in parsed) return { result: parsed.error, label: 'Could not search mail' }
  const found = await findMail(parsed.search)
  // The refs come in the order of the matches; searchResultText pairs the two by index.
  const given = withRefs(chat, found.matches.map(toRef))
  const result = await searchResultText(found, given.refs)
  // The total counts all that matched, which can be more than the refs: 25 found and 10 given out
  // is shown as "10 of 25".
  return { ...given, result, label: searchLabel(parsed.search), total: found.total }
}

async function searchResultText(
  { total, matches, partial }: MailSearchResult,
  refs: readonly string[]
): Promise<string> {
  // An empty result is answered before the labels are read.
  if (total === 0) return NO_MATCH_NOTE
  // With 25 found and 10 at hand this says "Found 25 emails; these are the 10 newest."; with a
  // single one, "Found 1 email, newest first."
  const heading =
    total > matches.length
      ? `Found ${total} emails; these are the ${matches.length} newest.`
      : `Found ${total} ${total === 1 ? 'email' : 'emails'}, newest first.`
  const labels = await db.labels.toArray()
  // Promise.all keeps the order of the matches, whichever row is done first. The next step relies
  // on it, or a ref would stand before another mail's line.
  const lines = await Promise.all(matches.map((row) => withoutStoredCode(resultLine(row, labels), row)))
  const entries = lines.map((line, index) => `[${refs[index]}] ${line}`)
  return joined('\n', [heading, partial && PARTIAL_MATCH_NOTE, ...entries])
}

function resultLine(row: MessageRow, labels: readonly SmartLabel[]): string {
  const facts = joined(' · ', [
    when(row.date),
    `From: ${people([row.from])}`,
    `Subject: ${subjectOf(row)}`,
    !row.flags.seen && 'unread',
    row.flags.flagged && 'starred',
    visibleAttachments(row).length > 0 && 'has attachments',
    folderName(row.folder)
  ])
  const preview = previewOf(row, MAX_PREVIEW_CHARS)
  // The facts take the first line; labels and preview follow indented, so that only the start of
  // an entry stands at the margin with its ref.
  return joined('\n    ', [facts, labelsLine(row, labels), preview !== '' && `Preview: ${preview}`])
}

/** By the names that they have now; a mail may still bear the id of one that was deleted. */
function labelsLine(mail: Pick<MessageRow, 'labels'>, labels: readonly SmartLabel[]): string | false {
  // The names come in the order of the label table, not of the mail's ids. Squashing keeps a name
  // with line breaks from starting a line of its own.
  const names = labels.filter(({ id }) => mail.labels.includes(id)).map(({ name }) => squashWhitespace(name))
  return names.length > 0 && `Labels: ${names.join(', ')}`
}

/** Opens what this chat has given out, wherever it lies now, and nothing else. */
async function readTool(chat: AssistantChat, ref: unknown): Promise<Finding> {
  // The ref comes from the model and can be of any type, so isRef has to pass before it is used as
  // a key.
  const known = isRef(ref) ? chat.mails[ref] : undefined
  if (!known) {
    // A missing ref is written as null, because JSON.stringify gives undefined, not a string, for
    // undefined.
    return {
      result: `No email has the ref ${JSON.stringify(ref ?? null)}. Use a ref from an attached email or a search result.`,
      label: 'Could not open an email'
    }
  }
  const [mail, insight] = await Promise.all([findMessage(known.mailId), db.insights.get(known.mailId)])
  // The chat still holds the subject from when the ref was given out, so the label can name a mail
  // that is gone.
  if (!mail) {
    return {
      result: `The email ${ref} is no longer in the mailbox.`,
      label: `Could not open ${quoted(subjectOf(known))}`
    }
  }
  const files = visibleAttachments(mail).map(({ filename }) => filename)
  // A mail without a stored insight has no summary, and the heading for it is then dropped too.
  const summary = (insight?.summary ?? []).map((line) => `- ${line}`)
  // The empty string before the text stays as a blank line, since joined drops only false. An
  // empty mail text gives way to a note, which differs for a mail that is just being moved.
  const result = joined('\n', [
    `[${ref}]`,
    `From: ${people([mail.from])}`,
    `To: ${people(mail.to) || '(none)'}`,
    mail.cc.length > 0 && `Cc: ${people(mail.cc)}`,
    `Date: ${when(mail.date)}`,
    `Subject: ${subjectOf(mail)}`,
    files.length > 0 && `Attachments: ${files.join(', ')}`,
    labelsLine(mail, await db.labels.toArray()),
    summary.length > 0 && 'Summary:',
    ...summary,
    '',
    capText(mailText(mail), MAX_READ_CHARS) || (isUnderway(mail.id) ? MOVING_NOTE : '(no text)')
  ])
  // Runs over the finished text, so that subject and summary are covered as well as the body. No
  // chat is returned, as reading gives out no new refs.
  return { result: withoutCode(result, mail), label: readLabel(mail), refs: [String(ref)] }
}

async function todosTool(chat: AssistantChat, includeDone: boolean): Promise<Finding> {
  const label = todosLabel(includeDone)
  // Cut before the mails are fetched, so at most 30 of them are looked up.
  const todos = (await findTodos(includeDone)).slice(0, MAX_TODOS)
  if (todos.length === 0) {
    return { label, result: includeDone ? 'The user has no schedules.' : 'The user has no open schedules.' }
  }
  // Schedules without a mail add nothing, and a mail shared by several counts once: the mail ids
  // a, a and none leave just a.
  const mailIds = [...new Set(todos.flatMap(({ mailId }) => mailId ?? []))]
  // bulkGet answers undefined for an id that is no longer stored; such rows must go before toRef
  // takes them apart.
  const mails = (await db.messages.bulkGet(mailIds)).filter((row) => row !== undefined).map(toRef)
  const given = withRefs(chat, mails)
  const refOf = (todo: Todo) => given.refs[mails.findIndex(({ mailId }) => mailId === todo.mailId)]
  const heading = `${todos.length} ${todos.length === 1 ? 'schedule' : 'schedules'}, soonest first:`
  return { ...given, label, result: [heading, ...todos.map((todo) => todoLine(todo, refOf(todo)))].join('\n') }
}

function todoLine({ title, dueAt, priority, done, suggestedDone }: Todo, ref: string | undefined): string {
  // A finished schedule says "done" even if it was also suggested as done; one that is neither
  // says nothing about it.
  return joined(' · ', [
    `- ${squashWhitespace(title)}`,
    dueAt === undefined ? 'no due date' : `due ${when(dueAt)}`,
    `${priority} priority`,
    done ? 'done' : suggestedDone === true && 'probably done',
    ref !== undefined && `from [${ref}]`
  ])
}

/**
 * Takes four fields of the row, so the mail's text and flags don't travel along.
 */
function toRef({ id, subject, from, date }: MessageRow): MailRef {
  return { mailId: id, subject, from, date }
}

/** On one line, or a sender's name could bring results of its own. */
function people(addresses: readonly MailAddress[]): string {
  return squashWhitespace(addresses.map(formatAddress).join(', '))
}

/**
 * In the user's local time on a 24-hour clock, with the weekday at the end, as in "09:05 Tue".
 */
function when(time: number): string {
  return format(time, 'yyyy-MM-dd HH:mm EEE')
}

/**
 * Tests for false rather than for any falsy piece, because readTool needs its empty string to
 * survive.
 */
function joined(separator: string, pieces: readonly (string | false)[]): string {
  return pieces.filter((piece) => piece !== false).join(separator)
}
