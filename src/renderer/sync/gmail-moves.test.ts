/*
 * Checks two decisions about Gmail moves without a server or database: which cached copies of a
 * message a move takes away, and whether its labels already put it where it should go.
 */
import { expect, test } from 'vitest'
import type { MoveTarget } from '../../bridge/mail.ts'
import { makeMessage } from '../testing/make-message.ts'
import { isAlreadyIn } from './already-in.ts'
import { outcomeOfMove } from './gmail-moves.ts'

const gmail = (folder: string, gmailLabelIds?: readonly string[]) =>
  makeMessage({ folder, gmailMessageId: 'g', ...(gmailLabelIds && { gmailLabelIds }) })

/**
 * ALL_MAIL is a folder but no label, so its copy has to stay or go by the message's other labels.
 */
const LABELLED = ['INBOX', 'Label_1', 'Label_2', 'STARRED']
const FOLDERS = [...LABELLED, 'ALL_MAIL']

// A move takes away the source label, not the others: Label_1 to Label_2 still leaves STARRED.
// Trash and junk clear all five folders.
test.each<[string, MoveTarget, readonly string[]]>([
  ['INBOX', 'archive', ['Label_1', 'Label_2', 'STARRED', 'ALL_MAIL']],
  ['Label_1', 'archive', ['Label_1', 'Label_2', 'STARRED', 'ALL_MAIL']],
  ['Label_1', 'inbox', ['INBOX', 'Label_2', 'STARRED', 'ALL_MAIL']],
  ['Label_1', { path: 'Label_2' }, ['Label_2', 'STARRED', 'ALL_MAIL']],
  ['INBOX', { path: 'STARRED' }, FOLDERS],
  ['INBOX', 'trash', []],
  ['INBOX', 'junk', []]
])('a message moved from %s to %j stays in %j', (source, target, staying) => {
  const { removed } = outcomeOfMove(
    FOLDERS.map((folder) => gmail(folder, LABELLED)),
    [gmail(source, LABELLED)],
    target
  )
  expect(FOLDERS.filter((folder) => !removed.some((row) => row.folder === folder))).toEqual(staying)
})

// Without labels the row's folder, INBOX, has to do: already in the inbox, not archived.
test.each<[MoveTarget, readonly string[] | undefined, boolean]>([
  ['archive', ['Label_1'], true],
  ['archive', ['INBOX'], false],
  ['archive', undefined, false],
  ['inbox', ['INBOX'], true],
  ['inbox', ['INBOX', 'TRASH'], false],
  ['inbox', undefined, true],
  ['trash', ['TRASH'], true],
  ['junk', ['SPAM'], true],
  ['junk', ['SPAM', 'INBOX'], false],
  [{ path: 'INBOX' }, ['INBOX'], true],
  [{ path: 'INBOX' }, ['INBOX', 'SPAM'], false]
])('moving to %j a message with the labels %j changes nothing: %s', (target, labels, already) => {
  expect(isAlreadyIn(gmail('INBOX', labels), target)).toBe(already)
})
