import { expect, test } from 'vitest'
import { makeMessage } from '../../testing/make-message.ts'
import { createForward } from '../create-draft.ts'

const png = (size: number) =>
  `<img alt="Ticket" src="data:image/png;base64,${btoa('x'.repeat(size)).replace(/.{76}/g, '$&\r\n')}">`

test('a forward takes pictures along that stand in the mail’s HTML itself, each once, but no icons', () => {
  const html = png(20_000) + png(50) + png(30_000) + png(20_000)
  // Its picture was written into the HTML when the mail came.
  const part = { id: '1', filename: 'shot.png', contentType: 'image/png', size: 30_000, inline: true, cid: 'shot' }
  expect(createForward('a', makeMessage({ html, attachments: [part] })).attachments).toMatchObject([
    { kind: 'forwarded', filename: 'shot.png' },
    { kind: 'file', filename: 'image-2.png', contentType: 'image/png', size: 20_000 }
  ])
})
