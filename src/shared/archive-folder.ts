import type { MailFolder, SpecialUse } from './mail-message.ts'

/** Where there is no archive, the folder with all mail serves as one. */
export const ARCHIVE_ROLES: readonly SpecialUse[] = ['archive', 'all']

/** Where archived mail goes. */
export function archivePath(folders: readonly MailFolder[]): string | undefined {
  return ARCHIVE_ROLES.flatMap((role) => folders.filter(({ specialUse }) => specialUse === role))[0]?.path
}
