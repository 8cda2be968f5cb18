/*
 * Renders one SVG in Chromium at many sizes and packs the screenshots into PNG, Windows and macOS
 * icon files. The drawings with the replaced view box are made first, kept by size and written out
 * from that store; the macOS ones keep the drawing's own view box and are drawn piece by piece.
 * The browser has to stay open until the last of them is drawn.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findChromium } from '../host/chromium.ts'

// Draws every icon anew from build/icon.svg: node scripts/icons.ts

const root = join(import.meta.dirname, '..')
const drawing = readFileSync(join(root, 'build/icon.svg'), 'utf8')

/** macOS keeps a margin around its icons; the other systems fill the square. */
const FULL = '92 92 840 840'
const LINUX_SIZES = [16, 32, 48, 64, 128, 256, 512]
const WINDOWS_SIZES = [16, 24, 32, 48, 64, 128, 256]
const MAC_TYPES = {
  icp4: 16,
  icp5: 32,
  ic11: 32,
  ic12: 64,
  ic07: 128,
  ic13: 256,
  ic08: 256,
  ic14: 512,
  ic09: 512,
  ic10: 1024
}

const executablePath = findChromium()
if (!executablePath) throw new Error('No Chromium was found to draw with.')
const browser = await chromium.launch({ executablePath })

async function draw(size: number, viewBox?: string): Promise<Buffer> {
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  const picture = viewBox ? drawing.replace(/viewBox="[^"]*"/, `viewBox="${viewBox}"`) : drawing
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${picture}`)
  // omitBackground leaves transparent what the drawing doesn't cover; otherwise the page's white
  // would show.
  const image = await page.screenshot({ omitBackground: true })
  await page.close()
  return image
}

const write = (path: string, contents: Buffer) => writeFileSync(join(root, path), contents)

const full = new Map<number, Buffer>()
// Sizes in both lists are drawn once: the seven for Linux and the added 24 for Windows make eight
// drawings.
for (const size of new Set([...LINUX_SIZES, ...WINDOWS_SIZES])) full.set(size, await draw(size, FULL))
/**
 * A size in neither list gives an empty buffer, and so an empty picture without an error.
 */
const fullOf = (size: number): Buffer => full.get(size) ?? Buffer.alloc(0)

mkdirSync(join(root, 'build/icons'), { recursive: true })
for (const size of LINUX_SIZES) write(`build/icons/${size}x${size}.png`, fullOf(size))
write('build/icon.png', fullOf(512))
write('src/renderer/public/icon.png', fullOf(64))
write('src/renderer/public/app-icon.png', fullOf(256))
write('build/icon.ico', windowsIcon(WINDOWS_SIZES.map((size) => ({ size, image: fullOf(size) }))))

const pieces: Buffer[] = []
for (const [type, size] of Object.entries(MAC_TYPES)) pieces.push(macPiece(type, await draw(size)))
write('build/icon.icns', macPiece('icns', Buffer.concat(pieces)))
await browser.close()

/** A list of places, then the pictures themselves. */
function windowsIcon(pictures: readonly { readonly size: number; readonly image: Buffer }[]): Buffer {
  // Six bytes of header and 16 for each entry: seven pictures give 118, which is also where the
  // first picture starts.
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let offset = head.length
  for (const [index, { size, image }] of pictures.entries()) {
    const entry = 6 + 16 * index
    // One byte for each side, in which 256 is 0.
    head.writeUInt8(size % 256, entry)
    head.writeUInt8(size % 256, entry + 1)
    head.writeUInt16LE(1, entry + 4)
    head.writeUInt16LE(32, entry + 6)
    head.writeUInt32LE(image.length, entry + 8)
    head.writeUInt32LE(offset, entry + 12)
    offset += image.length
  }
  return Buffer.concat([head, ...pictures.map(({ image }) => image)])
}

/** Four letters and a length before the contents, for each picture as for the whole. */
function macPiece(type: string, contents: Buffer): Buffer {
  const head = Buffer.alloc(8)
  head.write(type, 'latin1')
  // The length counts these eight bytes as well: 100 bytes of contents are written as 108, high
  // byte first.
  head.writeUInt32BE(head.length + contents.length, 4)
  return Buffer.concat([head, contents])
}
