/*
 * Runs the demo's AI account through whole stories instead of single calls, as each step depends
 * on what the earlier ones left behind: a used code, a pending sign-up, a waiting Google link.
 * Every test starts its own account, so nothing carries over.
 */
import { expect, test } from 'vitest'
import { DEMO_WRONG_CODE } from '../ai-account/form-checks.ts'
import { createDemoAiAccount } from './demo-ai-account.ts'
import { DEMO_ACCOUNTS, DEMO_USER } from './people.ts'

const start = () => createDemoAiAccount(async () => DEMO_ACCOUNTS)
const credentials = { email: DEMO_USER.email, password: 'long enough' }

test('a code is used once, and its discount stays through a change of plan', async () => {
  const ai = start()
  // Typed in small letters and with a hyphen, the code is still recognized. Checking it doesn't
  // use it up; subscribing with it does.
  expect((await ai.checkPromo('welcome-50')).prices).toMatchObject({ pro: { amount: 999 }, ultra: { amount: 2499 } })
  await expect(ai.buyCredits('price_demo150k', 'WELCOME50')).rejects.toThrow('can’t be used for extra credits')
  await ai.subscribe('pro', 'WELCOME50')
  await expect(ai.checkPromo('WELCOME50')).rejects.toThrow('You’ve already used this code.')
  await ai.manageSubscription('ultra')
  await ai.buyCredits('price_demo150k', undefined)
  expect(await ai.getBilling()).toMatchObject({ subscription: { plan: 'ultra', discount: { percentOff: 50 } } })
  expect(await ai.getAccount()).toMatchObject({ quota: { limit: 20_150_000, used: 18_450 } })
})

test('who has signed up links Google with the password, and gets no second bonus', async () => {
  const ai = start()
  await ai.signUp(credentials)
  // A wrong code leaves the sign-up pending, so the next line can still confirm it.
  await expect(ai.confirmSignUp({ ...credentials, code: DEMO_WRONG_CODE })).rejects.toThrow("That code isn't right.")
  await ai.confirmSignUp({ ...credentials, code: '123456' })
  expect(await ai.signInWithMailbox('demo-gmail')).toEqual({ status: 'link-required', email: DEMO_USER.email })
  // The refused password leaves the link waiting, and the right one then completes it.
  await expect(ai.linkGoogle('another one')).rejects.toThrow('Incorrect email or password.')
  expect(await ai.linkGoogle(credentials.password)).toMatchObject({ google: true, quota: { credits: 100_000 } })
})
