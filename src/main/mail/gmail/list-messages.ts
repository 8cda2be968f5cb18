import type { z } from 'zod'
import { ALL_MAIL } from '../../../shared/gmail-labels.ts'
import { DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE } from '../limits.ts'
import { pageSchema } from './api-schemas.ts'
import type { GmailSession } from './gmail-session.ts'

/** One page of a folder, the newest messages first. */
export function listMessages(
  session: GmailSession,
  folder: string,
  limit: number = DEFAULT_PAGE_SIZE,
  pageToken?: string
): Promise<z.infer<typeof pageSchema>> {
  const query = new URLSearchParams({
    maxResults: String(Math.min(Math.max(Math.floor(limit), 1), MAX_PAGE_SIZE)),
    ...(folder !== ALL_MAIL && { labelIds: folder }),
    ...((folder === 'SPAM' || folder === 'TRASH') && { includeSpamTrash: 'true' }),
    ...(pageToken && { pageToken })
  })
  return session.get(pageSchema, `/messages?${query}`)
}
