import type { BulkMarks } from '../../../shared/categorize.ts'
import type { ParsedMessage } from './parse-source.ts'
import { rawHeader } from './raw-header.ts'

const MAX_LIST_ID_CHARS = 200

/** What the headers tell about mail that was sent to many; nothing when they tell nothing. */
export function bulkMarks(message: ParsedMessage): BulkMarks | undefined {
  const header = (name: string) => rawHeader(message, name) ?? ''
  const listId = listIdOf(header('List-Id'))
  const listPost = header('List-Post')
  const automated =
    /^(?:bulk|list|junk)\b/i.test(header('Precedence')) ||
    /^auto-(?:generated|notified)\b/i.test(header('Auto-Submitted')) ||
    rawHeader(message, 'X-CSA-Complaints') !== undefined
  const marks: BulkMarks = {
    ...(listId && { listId }),
    ...(listPost && !/^no\b/i.test(listPost) && { listPost: true }),
    ...(automated && { automated })
  }
  return Object.keys(marks).length > 0 ? marks : undefined
}

/** The id itself, which may follow the list's name in angle brackets. */
function listIdOf(header: string): string {
  const id = /<([^<>]*)>/.exec(header)?.[1] ?? header
  return id.trim().toLowerCase().slice(0, MAX_LIST_ID_CHARS)
}
