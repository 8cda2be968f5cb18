import { extensionOf } from '../../shared/safe-filename.ts'
import { cutText } from '../../shared/text.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'

/** The classic limit of 260 less its terminating zero. */
const WINDOWS_MAX_PATH = 259

/** Linux counts a name in bytes: 85 Chinese characters fill it. */
const LINUX_MAX_NAME_BYTES = 255

/** How a system counts the length of a name. */
interface Measure {
  readonly lengthOf: (text: string) => number
  /** The longest beginning of that length, in whole characters. */
  readonly cut: (text: string, length: number) => string
}

const CODE_UNITS: Measure = { lengthOf: (text) => text.length, cut: cutText }
const BYTES: Measure = {
  lengthOf: (text) => Buffer.byteLength(text),
  cut: (text, length) => text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(length)).read)
}

/** A name that the system's file systems take, whatever its script. */
export function fitFilename(filename: string, platform: NodeJS.Platform): string {
  return platform === 'linux' ? shorten(filename, LINUX_MAX_NAME_BYTES, BYTES) : filename
}

/** A name short enough for its whole path. */
export function fitFilenameInPath(folder: string, filename: string, maxPath = WINDOWS_MAX_PATH): string {
  return shorten(filename, maxPath - folder.length - 1, CODE_UNITS)
}

/** Cuts the stem until the name fits, and keeps the extension. */
function shorten(filename: string, room: number, { lengthOf, cut }: Measure): string {
  if (lengthOf(filename) <= room) return filename
  const extension = extensionOf(filename)
  const stemRoom = room - lengthOf(extension)
  if (stemRoom <= 0) {
    throw new UserFacingError(
      'The temporary folder path is too long to open this attachment. Save it to a shorter path instead.'
    )
  }
  const stem = cut(filename.slice(0, filename.length - extension.length), stemRoom).replace(/[.\s]+$/, '')
  return `${stem || '_'}${extension}`
}
