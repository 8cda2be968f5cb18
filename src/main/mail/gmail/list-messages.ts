import type { z } from 'zod'
import { ALL_MAIL, SET_ASIDE } from '../../../shared/gmail-labels.ts'
import { DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE } from '../limits.ts'
import { pageSchema } from './api-schemas.ts'
import type { GmailSession } from './gmail-session.ts'

interface ListFilter {
  /** A label that the messages have besides the folder's. */
  readonly labelId?: string
  readonly search?: string
}

/** One page of a folder, the newest messages first. */
export function listMessages(
  session: GmailSession,
  folder: string,
  limit: number = DEFAULT_PAGE_SIZE,
  pageToken?: string,
  { labelId, search }: ListFilter = {}
): Promise<z.infer<typeof pageSchema>> {
  const query = new URLSearchParams({
    maxResults: String(Math.min(Math.max(Math.floor(limit), 1), MAX_PAGE_SIZE)),
    ...(folder !== ALL_MAIL && { labelIds: folder }),
    ...(SET_ASIDE.includes(folder) && { includeSpamTrash: 'true' }),
    ...(search && { q: search }),
    ...(pageToken && { pageToken })
  })
  if (labelId !== undefined) query.append('labelIds', labelId)
  return session.get(pageSchema, `/messages?${query}`)
}

/** The ids of a whole folder; 500 of them cost a quarter of reading one message. */
export async function listAllIds(session: GmailSession, folder: string, filter: ListFilter = {}): Promise<string[]> {
  const ids: string[] = []
  let pageToken: string | undefined
  do {
    const page = await listMessages(session, folder, MAX_PAGE_SIZE, pageToken, filter)
    ids.push(...page.messages.map(({ id }) => id))
    pageToken = page.nextPageToken
  } while (pageToken)
  return ids
}
