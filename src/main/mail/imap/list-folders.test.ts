import { expect, test } from 'vitest'
import { toMailFolders } from './list-folders.ts'

test('lists the folders that can hold mail, with their uses', () => {
  const folder = (path: string, specialUse?: string, ...flags: readonly string[]) => ({
    path,
    name: path,
    delimiter: '',
    flags: new Set(flags),
    ...(specialUse !== undefined && { specialUse })
  })
  const listed = [
    folder('Inbox', '\\Archive'),
    folder('Gesendet', '\\Sent', '\\HasNoChildren'),
    folder('Shared', undefined, '\\NoSelect'),
    folder('Gone', '\\Trash', '\\NonExistent'),
    folder('Odd', 'toString')
  ]
  expect(toMailFolders(listed)).toEqual([
    { path: 'Inbox', name: 'Inbox', delimiter: '/', specialUse: 'inbox' },
    { path: 'Gesendet', name: 'Gesendet', delimiter: '/', specialUse: 'sent' },
    { path: 'Odd', name: 'Odd', delimiter: '/' }
  ])
})
