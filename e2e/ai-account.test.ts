import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, inject, onTestFinished, test } from 'vitest'
import { type Launched, launch, waitFor } from './desktop.ts'
import { addBillingRoutes, type BillingRoutes, PROMO_CODE } from './servers/ai-billing.ts'
import { startAiProvider } from './servers/ai-provider.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { addSignInRoutes, type SignInRoutes } from './servers/ai-sign-in.ts'
import { deliver } from './servers/dovecot.ts'
import { refusal } from './servers/model.ts'
import { startSmtp } from './servers/smtp.ts'

// The AI account as a new user meets it, against the service's stand-in.

const dovecot = inject('dovecot')
const ANN = 'ann@mail.test'

let service: AiServiceServer
let signIns: SignInRoutes
let billing: BillingRoutes
let program: Launched
let page: Page

beforeEach(async () => {
  service = await startAiService()
  signIns = addSignInRoutes(service)
  billing = addBillingRoutes(service)
})
afterEach(() => Promise.all([program.close(), service.stop()]))

async function start(env = {}) {
  program = await launch({ env: { ...service.env, ...env }, newUser: true })
  page = program.page
}
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (label: string) => page.getByLabel(label, { exact: true })
const sees = (text: string) => page.getByText(text).first().waitFor()
const lastCode = () => signIns.mails.at(-1)?.code ?? ''
const hasKeyboard = (label: string) => field(label).and(page.locator(':focus')).waitFor()

/** Fills a form by keyboard, from the field that must have it on, and submits it. */
async function typeOver(label: string, ...texts: readonly string[]) {
  await hasKeyboard(label)
  for (const [index, text] of texts.entries()) {
    await page.keyboard.press(index === 0 ? 'ControlOrMeta+a' : 'Tab')
    await page.keyboard.insertText(text)
  }
  await page.keyboard.press('Enter')
}

async function signInAsAnn() {
  await field('Email').and(page.locator('input')).fill(' Ann@Mail.test ')
  await field('Password').fill(SERVICE_PASSWORD)
  await button('Sign in').click()
}

test('a new user signs up by keyboard, with a wrong code and a resent one, and is never greeted again', async () => {
  signIns.resendAfterSeconds = 0
  await start()
  await page.getByRole('tab', { name: 'Create account' }).click()
  await field('Email').focus()
  await typeOver('Email', ANN, 'long enough', 'long enough')
  await typeOver('Code', '000000')
  await sees("That code isn't right.")
  await hasKeyboard('Code')
  await button('Resend code').press('Enter')
  await sees(`A new code is on its way to ${ANN}.`)
  await field('Code').focus()
  await typeOver('Code', lastCode().replace(/.../, '$&-'))
  await sees('Choose your Pelliwick plan')
  await button('Continue with Free').click()

  await button('Settings').click()
  await service.stop()
  await button('Sign out').click()
  await sees('Create a free account')
  await page.reload()
  await button('Settings').waitFor()
  expect(await page.evaluate(() => pelliwick?.ai.getAccount())).toEqual({ signedIn: false })
})

test('a forgotten password is reset, and then changed', async () => {
  const ann = service.addUser(ANN, { plan: 'pro', password: 'long forgotten' })
  await start()
  await signInAsAnn()
  await sees('Incorrect email or password.')
  await button('Forgot password?').click()
  await hasKeyboard('Email')
  await page.keyboard.press('Enter')
  await hasKeyboard('Code')
  await typeOver('Code', lastCode(), 'second password', 'second password')
  await sees("Your password was reset. You're signed in.")

  await button('Settings').click()
  await button('Change password').click()
  await typeOver('Current password', 'not that one', 'third password', 'third password')
  await sees("The current password isn't right.")
  await field('Current password').fill('second password')
  await page.keyboard.press('Enter')
  await sees('Password changed.')
  expect(ann.password).toBe('third password')
})

test('a mailbox that was just added signs in by itself, and gets a password by code', async () => {
  const email = `ann.${process.pid}@mail.test`
  const smtp = await startSmtp({ password: dovecot.password })
  signIns.send = ({ to, source }) => deliver(dovecot, to, source)
  await start()
  await button('Connect an email account first').click()
  await button('IMAP config').click()
  await field('Email address').fill(email)
  await field('Password').fill(dovecot.password)
  await field('IMAP server').fill(dovecot.host)
  await field('IMAP port').fill(String(dovecot.imapsPort))
  await field('SMTP security').selectOption('starttls')
  await field('SMTP server').fill(smtp.host)
  await field('SMTP port').fill(String(smtp.port))
  await page.keyboard.press('Enter')
  await button('Continue').click()
  await sees(`Signed in as ${email}`)
  await button('Continue with Free').click()

  await button('Settings').click()
  await button('Set a password').click()
  await button('Send code').click()
  await hasKeyboard('Code')
  await typeOver('Code', lastCode(), 'long enough', 'long enough')
  await sees('Password set.')
  await button('Change password').waitFor()
  await smtp.stop()
})

test('what is paid in the browser shows when the user comes back, and only Stripe’s pages open', async () => {
  service.addUser(ANN)
  await start()
  const pay = async (name: string) => {
    const { length } = program.desktop.opened
    await button(name).click()
    billing.pay(await waitFor('the payment page', () => program.desktop.opened[length]))
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  }
  await signInAsAnn()
  billing.checkoutHost = 'checkout.stripe.com.thief.test'
  await button('Subscribe: Pro member').click()
  await sees('could not read')
  expect(program.desktop.opened).toEqual([])
  billing.checkoutHost = 'checkout.stripe.com'

  await button('Have a promo or invite code?').click()
  await typeOver('Promo or invite code', 'nothing')
  await sees('There is no such code.')
  await typeOver('Promo or invite code', PROMO_CODE.toLowerCase())
  await sees(`50% off with ${PROMO_CODE} for the first month`)
  await pay('Subscribe: Pro member')
  await sees('Your Pro membership is active.')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const checkout = service.requests.findLast(({ route }) => route === 'POST /v1/billing/checkout')
  expect(checkout?.body).toEqual({ plan: 'pro', code: PROMO_CODE })

  await button('Settings').click()
  await button('Subscription').click()
  await pay('Buy 150,000 AI tokens')
  await sees('Extra credits left 150,000 AI tokens')
  await pay('Upgrade to Ultra: Ultra member')
  await sees('Your Ultra membership is active.')
  await pay('Manage subscription')
  await sees('It won’t renew.')
})

test('an own key is added by keyboard, also after a slow refusal, and outlives signing out', async () => {
  const provider = await startAiProvider()
  onTestFinished(() => provider.stop())
  const { baseUrl, model, apiKey } = provider.key
  const usual = provider.model.answer
  const refused = Promise.withResolvers<Response>()
  provider.model.answer = () => refused.promise
  service.addUser(ANN, { plan: 'pro' })
  await start()
  await button('Use your own key').press('Enter')
  await button('Add key').and(page.locator(':focus')).press('Enter')
  await page.getByRole('combobox').selectOption('custom')
  await page.getByLabel('Base URL').fill(baseUrl)
  await page.getByLabel(/^Model/).fill(model)
  await field('API key').fill(apiKey)
  await page.keyboard.press('Enter')
  // The field is disabled meanwhile, and an impatient second Enter must press nothing else.
  await page.locator('input:disabled').first().waitFor()
  await page.evaluate(async () => {
    for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
  })
  await page.keyboard.press('Enter')
  refused.resolve(refusal(404, { code: 'model_not_found' }))
  await sees('has no model named “small”')
  await hasKeyboard('API key')
  provider.model.answer = usual
  await page.keyboard.press('Enter')
  await sees(`Key ending in ${apiKey.slice(-4)}`)

  await button('Account').click()
  await signInAsAnn()
  await button('Sign out').click()
  await sees('AI is running on your own API key.')
})

test('a program without a service greets nobody and offers no sign-in', async () => {
  await start({ PELLIWICK_API_URL: '' })
  await button('Settings').click()
  await sees('Connected Email Accounts')
  expect(await page.getByText('Pelliwick Account').count()).toBe(0)
  await button('Subscription').click()
  await button('Add key').waitFor()
  expect(await button('Sign in').count()).toBe(0)
})
