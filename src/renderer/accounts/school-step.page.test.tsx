/*
 * Runs the school step in a real browser page against the demo bridge, with Stanford already
 * chosen before each test. The tests replace or watch functions on the bridge's `accounts` object,
 * type into the fields as a student would, and then check what is shown and what the bridge and
 * the callbacks were given.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../kit/theme.css'
import type { SchoolDiscoveryResult } from '../../bridge/accounts.ts'
import type { SchoolMailConfig } from '../../shared/school-mail-config.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { SchoolStep } from './school-step.tsx'

// Must come before the first getBridge call below, which takes the bridge provided here.
provideDemoBridge(createDemoBridge)

const { accounts } = getBridge()
const button = (name: string) => page.getByRole('button', { name, exact: true })
const address = page.getByLabelText('School email address')
/**
 * The template asks for a login of the school's own, so an address and a password are not enough
 * to sign in with these settings.
 */
const config: SchoolMailConfig = {
  id: 'stanford',
  label: 'Stanford mail',
  domains: ['stanford.edu'],
  imap: { host: 'imap.stanford.edu', port: 993, secure: true },
  smtp: { host: 'smtp.stanford.edu', port: 587, secure: false },
  username: '%LOGIN%',
  authentication: 'password',
  sourceUrl: 'https://stanford.edu/mail',
  verifiedAt: '2026-03-04T05:06:07Z'
}

const onAdded = vi.fn()
const onUseOAuth = vi.fn()
const onBusyChange = vi.fn()
let root: Root
beforeEach(async () => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <SchoolStep
      onBack={vi.fn()}
      onAdded={onAdded}
      onBusyChange={onBusyChange}
      onUseManual={vi.fn()}
      onUseOAuth={onUseOAuth}
    />
  )
  // The locators wait for their elements, so the render above needs no waiting of its own.
  await page.getByLabelText('Search schools').fill('stanford.edu')
  await page.getByRole('button', { name: 'Stanford University' }).click()
})
afterEach(() => {
  // Unmounting comes first, so the step is gone before the spies give the demo functions back.
  root.unmount()
  vi.restoreAllMocks()
})

test('each domain is looked up once by itself, and its answer shows with its address alone', async () => {
  // Held open by hand, so that the first lookup is still running when the address moves on to
  // another domain.
  const slow = Promise.withResolvers<SchoolDiscoveryResult>()
  const discover = vi.spyOn(accounts, 'discoverSchoolMail').mockReturnValueOnce(slow.promise)
  // Answers are used up in order: the first call waits, the second fails, the third finds nothing.
  discover.mockRejectedValueOnce(new Error('No connection.')).mockResolvedValueOnce({ status: 'not-found' })

  // Ends in "stanford.edu" but has no dot before it, so it must neither match nor cause a lookup.
  await address.fill('ann@notstanford.edu')
  await expect.element(page.getByRole('alert')).toHaveTextContent('does not match the selected school')
  await address.fill('ann@stanford.edu')
  await expect.element(button('Finding settings…')).toBeDisabled()
  await expect.poll(() => onBusyChange.mock.lastCall).toEqual([true])
  await address.fill('ann@alum.stanford.edu')
  await expect.element(page.getByRole('alert')).toHaveTextContent('No connection.')
  // The late answer belongs to stanford.edu while the alum address stands in the field; it must be
  // kept without being shown.
  slow.resolve({ status: 'found', config })
  await button('Retry mail settings lookup').click()
  await expect.element(page.getByText('No public mail settings were found')).toBeVisible()
  await expect.poll(() => onBusyChange.mock.lastCall).toEqual([false])

  // Another person at the same domain gets the kept answer at once.
  await address.fill('bob@stanford.edu')
  await expect.element(page.getByText('Stanford mail')).toBeVisible()
  await address.fill('bob@alum.stanford.edu')
  await expect.element(page.getByText('No public mail settings were found')).toBeVisible()
  // Three calls in all: one for each domain and one for the retry. Neither of bob's addresses adds
  // a fourth.
  expect(discover.mock.calls.map(([{ email }]) => email)).toEqual([
    'ann@stanford.edu',
    'ann@alum.stanford.edu',
    'ann@alum.stanford.edu'
  ])
})

test('a student signs in with the name that the school gave', async () => {
  vi.spyOn(accounts, 'discoverSchoolMail').mockResolvedValue({ status: 'found', config })
  const add = vi.spyOn(accounts, 'add')
  await address.fill('ann.lee@stanford.edu')
  await button('Mail server settings').click()
  await expect.element(page.getByRole('definition').last()).toHaveTextContent('Enter your school login ID below')
  await page.getByLabelText('Password', { exact: true }).fill('secret')
  await expect.element(button('Add account')).toBeDisabled()
  // The spaces must go, and `$&` must survive: as a plain replacement string it would put the
  // placeholder itself back in.
  await page.getByLabelText('School login ID').fill(' ann$& ')
  await button('Add account').click()
  // onAdded runs after `add` has answered, so the calls read below are complete by then.
  await expect.poll(() => onAdded.mock.calls.length).toBe(1)
  expect(add.mock.calls).toEqual([
    [
      {
        provider: 'imap',
        email: 'ann.lee@stanford.edu',
        displayName: 'ann.lee',
        password: 'secret',
        username: 'ann$&',
        imap: config.imap,
        smtp: config.smtp
      }
    ]
  ])
})

test('a school that wants the browser leads there', async () => {
  // `as const` keeps the two literals narrow enough for the settings type.
  const browser = { ...config, authentication: 'oauth2', oauthProvider: 'outlook' } as const
  vi.spyOn(accounts, 'discoverSchoolMail').mockResolvedValue({ status: 'found', config: browser })
  await address.fill('ann@stanford.edu')
  await button('Continue with Microsoft').click()
  expect(onUseOAuth.mock.calls).toEqual([['outlook']])
})
