/*
 * Runs the advanced settings against the demo bridge and follows one registration through its
 * life: set up, saved again without a secret, and removed. The spy on setOAuthConfig only records,
 * so the demo bridge still answers and the row shows what was really stored.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { AdvancedSettingsTab } from './advanced-settings.tsx'

provideDemoBridge(createDemoBridge)

/**
 * Both providers may have a row with the same kinds of buttons, so all lookups stay within
 * Google's.
 */
const google = page.getByRole('group', { name: 'Google sign-in' })
const button = (name: string) => google.getByRole('button', { name, exact: true })

let root: Root
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<AdvancedSettingsTab />)
})
afterEach(() => {
  root.unmount()
  vi.restoreAllMocks()
})

test('an organisation puts its own registration in place, and takes it back', async () => {
  const save = vi.spyOn(getBridge().accounts, 'setOAuthConfig')
  await button('Use your own Google registration').click()
  await expect.element(google.getByLabelText('Google client ID')).toHaveFocus()
  await expect.element(button('Save Google settings')).toBeDisabled()
  // Typed into whatever has the focus, which is the client ID field. The blanks around it must be
  // gone in the saved value.
  await userEvent.keyboard(' our-client ')
  await google.getByLabelText('Google client secret').fill('hush')
  await button('Save Google settings').click()
  await expect.element(google).toHaveTextContent('Your registration · our-client')
  await expect.element(google.getByRole('status')).toHaveTextContent('Sign-in settings saved.')
  await expect.element(button('Edit Google registration')).toHaveFocus()

  await button('Edit Google registration').click()
  // The stored secret isn't put back into the form.
  await expect.element(google.getByLabelText('Google client secret')).toHaveValue('')
  await button('Save Google settings').click()
  await button('Edit Google registration').click()
  await button('Use Pelliwick sign-in').click()
  await expect.element(google).toHaveTextContent('Built in · ready to use')

  const ours = { provider: 'gmail', clientId: 'our-client', tenant: 'common' }
  // Three saves in order: the second has no new secret and leaves the property out, and the third
  // returns to the built-in registration by sending an empty client ID.
  expect(save.mock.calls.map(([input]) => input)).toEqual([
    { ...ours, clientSecret: 'hush' },
    ours,
    { provider: 'gmail', clientId: '' }
  ])
})
