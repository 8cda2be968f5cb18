import type { ImapFlow } from 'imapflow'
import type { MailFolder, SpecialUse } from '../../../shared/mail-message.ts'
import { toMailFolders } from './list-folders.ts'
import { withRolesByName } from './roles-by-name.ts'

/** What was last known of an account's folders. Who fails on a folder found here lets it be forgotten. */
export class AccountFolders {
  private known: MailFolder[] | null = null

  async refresh(client: ImapFlow): Promise<MailFolder[]> {
    const folders = toMailFolders(withRolesByName(await client.list()))
    this.known = folders
    return folders
  }

  forget(): void {
    this.known = null
  }

  async has(client: ImapFlow, path: string): Promise<boolean> {
    const holdsPath = (folders: readonly MailFolder[]) => folders.some((folder) => folder.path === path)
    return (this.known !== null && holdsPath(this.known)) || holdsPath(await this.refresh(client))
  }

  /** The path of the account's folder for the first of the roles that has one. */
  async find(client: ImapFlow, roles: readonly SpecialUse[]): Promise<string | undefined> {
    return (this.known && folderFor(this.known, roles)) ?? folderFor(await this.refresh(client), roles)
  }

  /** The same, but an account without such a folder gets one. */
  async findOrCreate(client: ImapFlow, roles: readonly SpecialUse[], name: string): Promise<string> {
    const found = await this.find(client, roles)
    if (found !== undefined) return found
    const { path } = await client.mailboxCreate(name)
    this.forget()
    return path
  }
}

function folderFor(folders: readonly MailFolder[], roles: readonly SpecialUse[]): string | undefined {
  for (const role of roles) {
    const folder = folders.find(({ specialUse }) => specialUse === role)
    if (folder) return folder.path
  }
  return undefined
}
