import { expect, test } from 'vitest'
import { makeMessage } from '../../testing/make-message.ts'
import { createForward } from '../create-draft.ts'

test('a forward takes pictures along that stand in the mail’s HTML itself, but no icons', () => {
  const data = btoa('x'.repeat(20_000)).replace(/.{76}/g, '$&\r\n')
  const html = `<img src="data:image/png;base64,${btoa('icon')}"><img alt='Ticket' src='data:image/jpeg;base64,${data}'>`
  expect(createForward('a', makeMessage({ html })).attachments).toMatchObject([
    { kind: 'file', filename: 'image-2.jpg', contentType: 'image/jpeg', size: 20_000 }
  ])
  // Here they may be the mail's own parts, which go along as such.
  const part = { id: '1', filename: 'shot.jpg', contentType: 'image/jpeg', size: 20_000, inline: true, cid: 'shot' }
  expect(createForward('a', makeMessage({ html, attachments: [part] })).attachments).toMatchObject([
    { kind: 'forwarded', filename: 'shot.jpg' }
  ])
})
