/*
 * Checks two steps in naming files: deriving a name for an image from its address, and shortening
 * a name until it fits the limits of Windows or Linux.
 */
import { expect, test } from 'vitest'
import { fitFilename, fitFilenameInPath } from './fit-filename.ts'
import { imageFilename } from './image-filename.ts'

// The last segment is cut off before decoding, so an encoded slash can still bring in further path
// parts, which have to go as well. For `cat.png.bat.exe` everything from the first dot is dropped,
// so no inner ending moves up.
test.each([
  ['data:image/PNG;base64,AAAA', 'image.png'],
  ['data:image/svg+xml,<svg/>', 'image.svg'],
  ['data:text/html,hello', 'image'],
  ['blob:null/1234', 'image'],
  ['blob:null/1234#image/jpeg', 'image.jpg'],
  ['https://example.com/photos/', 'image'],
  ['https://example.com/a/caf%C3%A9%2F..%2Fmenu.jpg?x=1', 'menu.jpg'],
  ['https://example.com/%E0%A4%A', 'image'],
  ['https://example.com/v1.2.Photo.JPEG', 'v1.2.Photo.JPEG'],
  ['https://example.com/setup.exe', 'setup'],
  ['https://example.com/cat.png.bat.exe', 'cat'],
  ['nonsense', 'image']
])('%s is saved as %s', (address, name) => {
  expect(imageFilename(address)).toBe(name)
})

// The room is 259 less the folder and one separator: a folder of 200 leaves 58, and `.pdf` takes 4
// of them, so 54 letters remain.
test.each([
  ['a path with room', 200, `${'n'.repeat(40)}.pdf`, `${'n'.repeat(40)}.pdf`],
  ['a long path', 200, `${'n'.repeat(96)}.pdf`, `${'n'.repeat(54)}.pdf`],
  ['a name cut at dots', 248, `a${'.'.repeat(40)}.pdf`, 'a.pdf'],
  ['a name cut down to nothing', 248, `${'.'.repeat(40)}x.pdf`, '_.pdf'],
  ['a halved character', 252, '😀😀😀😀', '😀😀😀'],
  ['an extension that is none', 238, `report.${'x'.repeat(30)}`, `report.${'x'.repeat(13)}`]
])('%s fits into a Windows path', (_what, folderLength, name, fitted) => {
  expect(fitFilenameInPath('f'.repeat(folderLength), name)).toBe(fitted)
})

test('no name fits into a path that is too long itself', () => {
  // Only 3 characters are left, fewer than `.pdf` alone needs.
  expect(() => fitFilenameInPath('f'.repeat(255), `${'n'.repeat(96)}.pdf`)).toThrow(
    'The temporary folder path is too long to open this attachment. Save it to a shorter path instead.'
  )
})

test('Linux takes 255 bytes, which long names in other scripts exceed', () => {
  const name = `${'報'.repeat(100)}.pdf`
  // Each character takes 3 bytes: of 255 bytes `.pdf` uses 4, and 83 whole characters fit into the
  // other 251.
  expect(fitFilename(name, 'linux')).toBe(`${'報'.repeat(83)}.pdf`)
  expect(fitFilename(name, 'win32')).toBe(name)
})
