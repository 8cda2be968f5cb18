import { expect, test } from 'vitest'
import { type CategorizeInput, categorize } from './categorize.ts'

const mail = (email: string, subject: string, more: Partial<CategorizeInput> = {}): CategorizeInput => ({
  from: { email },
  subject,
  to: [{ email: 'me@mail.test' }],
  hasListUnsubscribe: false,
  hasCalendarInvite: false,
  ...more
})
const list = { hasListUnsubscribe: true }

test.each([
  // Codes and links
  ['verification', mail('ann@mail.test', 'Your verification code')],
  ['important', mail('ann@mail.test', 'Re: Your verification code')],
  ['important', mail('ann@mail.test', 'How to use your verification code')],
  ['updates', mail('no-reply@shop.test', 'Your code', { text: 'It is 482913.' })],
  ['updates', mail('no-reply@shop.test', 'Your code', { text: 'Your code is 482913.' })],
  ['verification', mail('no-reply@shop.test', 'Your code', { text: 'Your sign-in code is 482913.' })],
  ['verification', mail('no-reply@shop.test', 'Your code: 482913')],
  ['verification', mail('no-reply@shop.test', '482913 es tu código de Acme')],
  ['updates', mail('no-reply@air.test', 'Your flight’s confirmation code: QX7T2P')],
  ['promotions', mail('no-reply@shop.test', 'Your discount code: SAVE20', { text: 'Take your discount.' })],
  ['verification', mail('service@mail.test', '您的验证码：482913')],
  ['verification', mail('konto@mail.test', 'Bitte Anmeldung bestätigen')],
  ['updates', mail('no-reply@shop.test', 'Hello', { text: `${'x '.repeat(800)}your login code is 482913` })],
  ['important', mail('no-reply@shop.test', 'Your login code', { hasCalendarInvite: true })],
  // Gmail's own verdict
  ['promotions', mail('notify@linkedin.com', 'News', { gmailLabelIds: ['INBOX', 'CATEGORY_PROMOTIONS'] })],
  ['verification', mail('x@y.test', 'Your sign-in code', { gmailLabelIds: ['CATEGORY_PROMOTIONS'] })],
  // Offers and receipts
  ['promotions', mail('newsletter@shop.test', 'Order now: 50% off', list)],
  ['updates', mail('newsletter@shop.test', 'Your order has shipped', list)],
  ['promotions', mail('hello@shop.test', 'Our new collection', list)],
  ['promotions', mail('info@shop.test', '全场8折', list)],
  ['updates', mail('info@em12.shop.test', 'Our terms')],
  // Social networks
  ['social', mail('notifications-noreply@linkedin.com', 'Ann viewed your profile')],
  ['social', mail('noreply@mail.instagram.com', 'Ann followed you')],
  ['updates', mail('notifications-noreply@linkedin.com', 'Your password was changed')],
  ['updates', mail('digest-noreply@quora.com', 'Stories for you', list)],
  ['updates', mail('noreply@notlinkedin.com', 'Ann viewed your profile')],
  // Discussions
  ['forums', mail('ann@mail.test', 'Patch 3', { bulk: { listPost: true } })],
  ['forums', mail('ann@mail.test', 'Patch 3', { bulk: { listId: 'dev.lists.project.test' } })],
  ['forums', mail('ann@uni.test', 'Algorithms (WS 23/24): New forum post', list)],
  ['important', mail('ann@uni.test', 'Algorithms (WS 23/24): New forum post')],
  ['forums', mail('notifications@github.com', '[owner/repo] Build failed')],
  ['updates', mail('notifications@sub.github.com', '[owner/repo] Build failed')],
  // People and hidden lists
  ['important', mail('ann@mail.test', 'Lunch tomorrow?')],
  ['important', mail('ann@mail.test', 'Lunch with William Tan')],
  ['important', mail('ann@mail.test', 'Essen mit der Familie Tan')],
  ['updates', mail('ann@mail.test', 'Lunch tomorrow?', { to: [] })],
  ['important', mail('ann@mail.test', `${'x'.repeat(300)} sign-in code`)]
] as const)('%s: %o', (category, input) => {
  expect(categorize(input)).toBe(category)
})
