/*
 * Runs the attachment previews and the attachment actions against a real temporary folder, made
 * anew for each test and removed after it. The first tests drive `AttachmentPreviews` alone: who
 * may read the copies, when they go, and which folders are refused. The later ones go through
 * `actionsOn`, which joins real previews to a stubbed window, opener and save dialog. The platform
 * is passed in as a value, so the branches for Windows and macOS also run on other systems.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAttachmentActions } from './attachment-actions.ts'
import { AttachmentPreviews } from './attachment-previews.ts'

const NAME = 'Pelliwick Attachments'
const FILE = { filename: 'report.PDF', contentType: 'application/pdf', content: Buffer.from('pages') }

let temporary: string
beforeEach(() => {
  temporary = mkdtempSync(join(tmpdir(), 'pelliwick-attachments-'))
})
afterEach(() => rmSync(temporary, { recursive: true, force: true }))

test('copies are private, apart from each other, and go when they are cleared', async () => {
  const previews = new AttachmentPreviews(temporary)
  const paths = [await previews.writeTempCopy(FILE), await previews.writeTempCopy(FILE)] as const
  expect(paths[0]).not.toBe(paths[1])
  expect(readFileSync(paths[0], 'utf8')).toBe('pages')
  expect(statSync(paths[0]).mode & 0o777).toBe(0o600)
  expect(statSync(dirname(paths[0])).mode & 0o777).toBe(0o700)
  await previews.clear()
  expect(existsSync(join(temporary, NAME))).toBe(false)
  // The folder is gone by now: `lstat` fails, the folder counts as not private, and clearing again
  // ends without an error.
  await previews.clear()
})

test('a copy made while old ones are removed stays', async () => {
  const previews = new AttachmentPreviews(temporary)
  await previews.writeTempCopy(FILE)
  // Deliberately not awaited. `clear` stores its promise before it returns, and `writeTempCopy`
  // waits for that promise before it makes a folder. Without that wait the removal could take the
  // new copy along.
  const cleared = previews.clear()
  const path = await previews.writeTempCopy(FILE)
  await cleared
  expect(existsSync(path)).toBe(true)
})

/**
 * The link's target is itself a private folder of the same user, so only looking at the link
 * rather than through it (`lstat`, not `stat`) can tell the two apart.
 */
const elsewhere = () => {
  const folder = join(temporary, 'elsewhere')
  mkdirSync(folder, { mode: 0o700 })
  return folder
}
test.runIf(process.platform !== 'win32').each<[string, (folder: string) => void]>([
  [
    'others can write to',
    (folder) => {
      mkdirSync(folder)
      // The mode given to `mkdir` is narrowed by the process's umask, so the write bits for others
      // have to be set afterwards.
      chmodSync(folder, 0o777)
    }
  ],
  ['leads elsewhere', (folder) => symlinkSync(elsewhere(), folder)]
])('a folder that %s is neither used nor cleared', async (_what, prepare) => {
  const folder = join(temporary, NAME)
  prepare(folder)
  const previews = new AttachmentPreviews(temporary)
  // A copy lies at folder/open-…/name, so two steps up lead to the folder that was chosen: here
  // the second candidate, which ends in the user's id.
  expect(dirname(dirname(await previews.writeTempCopy(FILE)))).toBe(`${folder}-${process.getuid?.()}`)
  await previews.clear()
  expect(existsSync(folder)).toBe(true)
  expect(existsSync(`${folder}-${process.getuid?.()}`)).toBe(false)
})

test.runIf(process.platform !== 'win32')('without a private folder nothing is written', async () => {
  // Folders made by this process belong to its real user. With an id one higher, both candidates
  // can be created, but neither passes the check of the owner.
  const someoneElse = (process.getuid?.() ?? 0) + 1
  const previews = new AttachmentPreviews(temporary, process.platform, someoneElse)
  await expect(previews.writeTempCopy(FILE)).rejects.toThrow('There is no private folder')
})

/**
 * `openPath` reports a failure for `.odt` paths alone, and a `chosenPath` of null plays a
 * cancelled save dialog.
 */
function actionsOn(platform: NodeJS.Platform, chosenPath: string | null = null) {
  const window = { previewFile: vi.fn() }
  const openPath = vi.fn(async (path: string) => (path.endsWith('.odt') ? 'No application' : ''))
  const actions = createAttachmentActions({
    platform,
    previews: new AttachmentPreviews(temporary),
    windowOf: () => window,
    openPath,
    askWhereToSave: async () => chosenPath
  })
  return { actions, window, openPath }
}
const page = {} as never

// `.pdf` is refused because `extname` sees a name that begins with its one dot as having no
// extension. `letter.odt` passes the check of types and fails only at the opener.
test.each([
  ['setup.exe', 'This type of file can’t be previewed. Save it instead.'],
  ['page.htm', 'This type of file can’t be previewed. Save it instead.'],
  ['.pdf', 'This type of file can’t be previewed. Save it instead.'],
  ['letter.odt', 'No app on this computer can open this file. Save it instead.']
])('%s does not open', async (filename, message) => {
  const { actions } = actionsOn('linux')
  await expect(actions.preview({ ...FILE, filename }, page)).rejects.toThrow(message)
})

test('a document opens with the system’s program, and on a Mac anything in Quick Look', async () => {
  const linux = actionsOn('linux')
  await linux.actions.preview(FILE, page)
  // Takes the first argument of the first call; the defaults keep the destructuring from throwing
  // if there was none.
  const [[copy = ''] = []] = linux.openPath.mock.calls
  expect([copy.endsWith('report.PDF'), statSync(copy).mode & 0o777]).toEqual([true, 0o400])

  const mac = actionsOn('darwin')
  // The same name is refused on Linux; the branch for macOS returns before the check of types.
  await mac.actions.preview({ ...FILE, filename: 'setup.exe' }, page)
  expect(mac.window.previewFile).toHaveBeenCalledWith(expect.stringMatching(/setup\.exe$/), 'setup.exe')
  expect(mac.openPath).not.toHaveBeenCalled()
})

test('a file is saved where the user says, or not at all', async () => {
  const path = join(temporary, 'saved.pdf')
  expect(await actionsOn('linux', path).actions.save(FILE, page)).toBe(path)
  expect(readFileSync(path, 'utf8')).toBe('pages')
  expect(await actionsOn('linux').actions.save(FILE, page)).toBeNull()
  // `path` is a plain file by now, so nothing can be written beneath it and `writeFile` fails.
  await expect(actionsOn('linux', join(path, 'inside')).actions.save(FILE, page)).rejects.toThrow(
    'The file could not be saved there. Choose another folder.'
  )
})

test('on Windows a file is marked as from the internet before it opens, and when it is saved', async () => {
  // Where the file system has no alternate streams, this is an ordinary file whose name contains a
  // colon, and it reads back the same way.
  const markOf = (path: string) => readFileSync(`${path}:Zone.Identifier`, 'utf8')
  const saved = join(temporary, 'saved.pdf')
  const { actions, openPath } = actionsOn('win32', saved)
  // The mark is read at the moment of opening. If it were written later, the read would throw and
  // the preview would be rejected.
  openPath.mockImplementation(async (path) => (markOf(path).includes('ZoneId=3') ? '' : 'No application'))
  await actions.preview(FILE, page)
  await actions.save(FILE, page)
  expect(markOf(saved)).toBe('[ZoneTransfer]\r\nZoneId=3\r\n')
})
