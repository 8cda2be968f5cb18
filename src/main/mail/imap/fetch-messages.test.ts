/*
 * Feeds streamSources a fixed array of rows through a stub client, so that no connection is
 * needed.
 */
import type { ImapFlow } from 'imapflow'
import { expect, test } from 'vitest'
import { type MessageSource, streamSources } from './fetch-messages.ts'

test('messages come whole, however a server splits its answer', async () => {
  const flags = new Set(['\\Seen'])
  const source = Buffer.from('x')
  const internalDate = new Date(0)
  const rows = [
    { uid: 1, flags, source, internalDate },
    { uid: 2, flags, internalDate },
    { uid: 2, source },
    { uid: 3, flags, internalDate },
    { uid: 4, flags },
    { uid: 1, flags }
  ]
  const client = { fetch: () => rows } as unknown as ImapFlow
  const messages: MessageSource[] = []
  for await (const message of streamSources(client, [1, 2, 3, 4])) messages.push(message)
  // UID 2 is joined from two rows. UIDs 3 and 4 never get a source and stay out, as does the late
  // flags row of 1.
  expect(messages).toEqual([
    { uid: 1, flags, source, internalDate },
    { uid: 2, flags, source, internalDate }
  ])
})
