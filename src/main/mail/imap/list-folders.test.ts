/*
 * Checks how a server's folder list becomes the app's folders, and when a use that was guessed
 * from a folder's name is kept.
 */
import { expect, test } from 'vitest'
import { toMailFolders } from './list-folders.ts'
import { withRolesByName } from './roles-by-name.ts'

test('lists the folders that can hold mail, with their uses', () => {
  const folder = (path: string, specialUse?: string, ...flags: readonly string[]) => ({
    path,
    name: path,
    delimiter: '',
    flags: new Set(flags),
    ...(specialUse !== undefined && { specialUse })
  })
  // The path INBOX wins over the listed use, in any case of letters. `toString` exists on every
  // object, so a careless lookup would find a use for it. The empty delimiters become `/`.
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

// Each entry is a path and, after a space, a use or `!` for a folder that can't be opened. A lone
// Archiv below Rechnungen loses its use, but two such folders below Mail keep theirs.
test.each([
  [['Rechnungen', 'Rechnungen/Archiv \\Archive'], []],
  [['Papierkorb \\Trash', 'Papierkorb/Gesendet \\Sent'], ['Papierkorb']],
  [['INBOX', 'INBOX/Archiv \\Archive'], ['INBOX/Archiv']],
  [['Mail !', 'Mail/Archiv \\Archive'], ['Mail/Archiv']],
  [
    ['Mail', 'Mail/Archiv \\Archive', 'Mail/Sent \\Sent'],
    ['Mail/Archiv', 'Mail/Sent']
  ]
])('of %j, the name tells the use of %j', (folders, withUse) => {
  const listed = folders.map((folder) => {
    const [path = '', use] = folder.split(' ')
    const flags = use === '!' ? ['\\Noselect'] : []
    const role = use?.startsWith('\\') ? { specialUse: use, specialUseSource: 'name' } : {}
    return { path, name: path.replace(/.*\//, ''), delimiter: '/', flags, ...role }
  })
  expect(withRolesByName(listed).flatMap(({ path, specialUse }) => (specialUse ? [path] : []))).toEqual(withUse)
})
