import { pathToFileURL } from 'node:url'

/** A file's address as the window will report it: with a drive's letter in upper case, however the path has it. */
export function fileAddress(path: string, platform = process.platform): string {
  const { href } = pathToFileURL(path, { windows: platform === 'win32' })
  return href.replace(/(?<=^file:\/\/\/)[a-z](?=:)/, (drive) => drive.toUpperCase())
}
