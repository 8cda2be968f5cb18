import { cutText, visibleText } from './text.ts'

const MAX_FILENAME_CHARS = 180
const MAX_EXTENSION_CHARS = 16

/** What no file system takes. */
const UNSAFE = /[/\\:<>"|?*\u0000-\u001f\u007f]/g

/** Names that mean a device on Windows, whatever their extension. */
const DEVICE = /^(?:con|prn|aux|nul|(?:com|lpt)[\d¹²³])(?:\s*\.|$)/i

/** A name from outside made safe to write on any of the three systems: one segment, never empty. */
export function safeFilename(name: string): string {
  const segment = name.slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1)
  const clean = trimDots(readableFilename(segment.replace(UNSAFE, '')))
  if (clean === '') return 'attachment'
  return shorten(DEVICE.test(clean) ? `_${clean}` : clean)
}

/**
 * A name from outside that reads as what it is: nothing turns "gpj.exe" round or pushes ".exe" out of sight, and the
 * marks that Macs write apart from their letters, as in "が", are with them again.
 */
export function readableFilename(name: string): string {
  return visibleText(name).normalize('NFC')
}

function trimDots(name: string): string {
  let start = 0
  let end = name.length
  while (start < end && /[.\s]/.test(name.charAt(start))) start++
  while (end > start && /[.\s]/.test(name.charAt(end - 1))) end--
  return name.slice(start, end)
}

function shorten(name: string): string {
  if (name.length <= MAX_FILENAME_CHARS) return name
  const extension = extensionOf(name)
  const stem = name.slice(0, name.length - extension.length)
  return cutText(stem, MAX_FILENAME_CHARS - extension.length).trimEnd() + extension
}

/** The extension with its dot, or nothing when what follows the last dot is too long to be one. */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot > 0 && name.length - dot <= MAX_EXTENSION_CHARS ? name.slice(dot) : ''
}
