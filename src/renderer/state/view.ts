/** The special folders that are shown across all accounts. */
export type MailboxRole = 'sent' | 'archive' | 'junk' | 'trash'

/** What the main area shows. */
export type View =
  | { readonly kind: 'inbox' | 'dashboard' | 'todo' | 'replies' }
  | { readonly kind: 'mailbox'; readonly role: MailboxRole }
  | { readonly kind: 'account'; readonly accountId: string }
  | { readonly kind: 'folder'; readonly accountId: string; readonly folder: string }
  | { readonly kind: 'label'; readonly labelId: string }
