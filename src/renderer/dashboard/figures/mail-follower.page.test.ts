import { expect, test, vi } from 'vitest'
import { db } from '../../store/database.ts'
import { MailFollower } from './mail-follower.ts'

// A page reads its summaries once, so this needs a page of its own.
test('summaries that can’t be read are a failure, not none', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(db.insights, 'where').mockImplementation(() => {
    throw new Error('The disk is gone.')
  })
  const first = await new Promise((resolve) => new MailFollower({ onMail: resolve, onFailure: resolve }))
  expect(first).toEqual(new Error('The disk is gone.'))
})
