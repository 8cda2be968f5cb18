/*
 * Pins what orderFolders returns for order, depth and displayed name, and how archivePath and
 * folderLeafName choose when the obvious answer is absent.
 */
import { expect, test } from 'vitest'
import { archivePath } from '../../shared/archive-folder.ts'
import type { MailFolder, SpecialUse } from '../../shared/mail-message.ts'
import { folderLeafName } from './folder-names.ts'
import { orderFolders } from './folder-order.ts'

/**
 * The name comes from the path, as the leaf does elsewhere. With an empty delimiter nothing is
 * left after the cut, so folderLeafName falls back to the whole path and "A.B" keeps its name.
 */
const folder = (path: string, specialUse?: SpecialUse, delimiter = '/'): MailFolder => ({
  path,
  name: folderLeafName(path, delimiter),
  delimiter,
  ...(specialUse && { specialUse })
})

// Special folders don't count as parents, so INBOX/Receipts has depth 0. In A/B/C only A is
// listed, which gives depth 1, not 2. Paths are compared part by part, which keeps Projects/10
// ahead of projects-old.
test.each([
  [
    'special folders first, and no depth below them',
    [
      folder('Work'),
      folder('INBOX', 'inbox'),
      folder('Archive', 'archive'),
      folder('INBOX/Receipts'),
      folder('Sent Items', 'sent')
    ],
    ['INBOX 0', 'Sent Items 0', 'Archive 0', 'INBOX/Receipts 0', 'Work 0']
  ],
  [
    'children right after their parent, numbers by their value',
    ['projects-old', 'Projects/10', 'Projects', 'Projects/2'].map((path) => folder(path)),
    ['Projects 0', 'Projects/2 1', 'Projects/10 1', 'projects-old 0']
  ],
  ['only parents that are listed', [folder('A/B/C'), folder('A')], ['A 0', 'A/B/C 1']],
  ['no tree without a delimiter', [folder('A.B', undefined, ''), folder('A', undefined, '')], ['A 0', 'A.B 0']]
])('%s', (_, folders, ordered) => {
  expect(orderFolders(folders).map(({ path, depth }) => `${path} ${depth}`)).toEqual(ordered)
})

// Both "2021" folders need a prefix unless their parent is listed as a regular folder.
// INBOX.Archive is special, so the nearest parent found is INBOX and the name becomes
// Archive/2021; INBOX.Work is listed, so its child stays 2021.
test('a name that two folders share begins with the parents that don’t stand above it', () => {
  const regular = ['Archive.2021', 'Lists.News', 'Taxes.2021', 'Work', 'Work.2021'].map((path) =>
    folder(`INBOX.${path}`, undefined, '.')
  )
  const folders = [folder('INBOX', 'inbox', '.'), folder('INBOX.Archive', 'archive', '.'), ...regular]
  const names = orderFolders(folders).map(({ name }) => name)
  expect(names).toEqual(['INBOX', 'Archive', 'Archive/2021', 'News', 'Taxes/2021', 'Work', '2021'])
})

test('without an archive, all mail is where mail is archived', () => {
  // The archive wins even though All comes first in the list.
  expect(archivePath([folder('All', 'all'), folder('Old', 'archive')])).toBe('Old')
  expect(archivePath([folder('Sent', 'sent'), folder('All', 'all')])).toBe('All')
  expect(archivePath([])).toBeUndefined()
})

test('a folder is named by the last part of its path, if that has any text', () => {
  expect([folderLeafName('a/b'), folderLeafName('a/b/'), folderLeafName('a.b', '.')]).toEqual(['b', 'a/b/', 'b'])
})
