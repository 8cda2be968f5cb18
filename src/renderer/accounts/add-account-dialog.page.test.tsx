/*
 * Drives the add-account dialog in a real browser page against the demo bridge, from the provider
 * list to the new account. Tests open the dialog through the UI store, as the app does, and
 * replace single bridge methods with promises they settle themselves, so that the states in
 * between can be checked. The bridge and the stores outlive each test; only the React root is made
 * anew, so the clean-up has to close the dialog and restore the spies.
 */
import { StrictMode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { MailAccount } from '../../shared/mail-account.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { AddAccountDialog } from './add-account-dialog.tsx'

// As in the desktop window.
provideDemoBridge(() => ({ ...createDemoBridge(), platform: 'desktop-app' }))

/**
 * Spies are set on this object, so it has to be the one the dialog calls. That is why the demo
 * bridge is provided before this line.
 */
const { accounts } = getBridge()
/**
 * Exact names matter, as the dialog has buttons whose names start alike, such as "Cancel" and
 * "Cancel sign-in".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByLabelText(name, { exact: true })

let root: Root
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
  // Mounts everything twice, as React may.
  root.render(
    <StrictMode>
      <AddAccountDialog />
    </StrictMode>
  )
})
afterEach(() => {
  // The open flag lives in the store and not in the tree, so without this the next test would
  // mount with the dialog already open.
  useUi.getState().setAddAccountOpen(false)
  root.unmount()
  vi.restoreAllMocks()
})

/** Leaves a request open until the test ends it. */
function hold(method: 'add' | 'connectOAuth') {
  // The spy returns this one promise for every call, so a single resolve or fail settles all of
  // them.
  const { promise, resolve, reject } = Promise.withResolvers<MailAccount>()
  const request = vi.spyOn(accounts, method).mockReturnValue(promise)
  return { request, resolve, fail: (message: string) => reject(new Error(message)) }
}

// Goes through the IMAP form without any mock, so the demo bridge really adds the account and the
// stores can be checked afterwards.
test('from "no account" to a mailbox of one’s own', async () => {
  useUi.getState().setAddAccountOpen(true)
  await button('IMAP config').click()
  await field('Email address').fill('ann@ann.example')
  await field('Password').fill('secret')
  await button('Add account').click()
  // The server fields are still empty at this point, which is what the alert complains of.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter both server names and valid ports (1–65535).')

  await field('IMAP server').fill('imap.ann.example')
  await field('IMAP port').fill('995')
  // Choosing STARTTLS replaces the port that was typed, 995, with 143, the usual IMAP port for it.
  await field('IMAP security').selectOptions('starttls')
  await expect.element(field('IMAP port')).toHaveValue(143)
  await field('SMTP server').fill('smtp.ann.example')
  // The focus is still in the SMTP server field, so this also shows that Enter submits the form.
  await userEvent.keyboard('{Enter}')

  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // Polled, because the dialog closes before the account list has been refreshed.
  await expect
    .poll(() => useApp.getState().accounts.at(-1))
    .toMatchObject({
      email: 'ann@ann.example',
      imap: { host: 'imap.ann.example', port: 143, secure: false }
    })
  expect(useUi.getState().expandedNav).toContain('group:imap')
  expect(useUi.getState().toasts.at(-1)?.message).toBe('Added ann@ann.example')

  // Opening again must start from an empty form, although the last address was typed into the same
  // dialog.
  useUi.getState().setAddAccountOpen(true, 'imap')
  await expect.element(field('Email address')).toHaveValue('')
})

test('another provider keeps who one is, and brings its own servers', async () => {
  useUi.getState().setAddAccountOpen(true, 'imap')
  await field('Email address').fill('ann@yahoo.example')
  await field('Password').fill('secret')
  // Makes the password readable, so that the later check for type "password" proves that changing
  // the provider hides it again.
  await button('Show password').click()
  await field('Login username').fill('ann')
  await button('Provider').click()
  await page.getByRole('menuitemradio', { name: 'Yahoo Mail' }).click()

  await expect.element(field('IMAP server')).not.toBeInTheDocument()
  await expect.element(field('Password')).toHaveAttribute('type', 'password')
  // The request is held from here on, so that what was sent can be read before it ends.
  const { request, fail } = hold('add')
  await button('Add account').click()
  expect(request.mock.calls[0]?.[0]).toMatchObject({
    email: 'ann@yahoo.example',
    password: 'secret',
    provider: 'yahoo'
  })
  // The login name was typed for the IMAP form, which Yahoo's form doesn't use, so it must not be
  // sent along.
  expect(request.mock.calls[0]?.[0]).not.toHaveProperty('username')
  // An error with no message of its own falls back to the general sentence.
  fail('')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not add the account.')
})

test('while the servers are asked the dialog stays, and what they say is text', async () => {
  useUi.getState().setAddAccountOpen(true, 'yahoo')
  await field('Email address').fill('ann@yahoo.example')
  await field('Password').fill('secret')
  const { fail } = hold('add')
  await button('Add account').click()
  await expect.element(button('Checking your mailbox…')).toBeDisabled()
  await expect.element(button('Back to providers')).toBeDisabled()
  // This button is marked with aria-disabled, unlike the two above, which are checked as disabled.
  await expect.element(button('Cancel')).toHaveAttribute('aria-disabled', 'true')
  // Neither Escape nor Tab may close the dialog while the request is open.
  await userEvent.keyboard('{Escape}{Tab}')
  await expect.element(page.getByRole('dialog')).toBeVisible()

  // The tags must show up as characters: had they been read as markup, the alert's text would be
  // without them.
  fail('The server said: <b>No</b>')
  await expect.element(page.getByRole('alert')).toHaveTextContent('The server said: <b>No</b>')
  // The button was disabled during the request, which can cost it the focus, so the focus has to
  // be back on it for keyboard users.
  await expect.element(button('Add account')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('Microsoft’s sign-in starts by itself, once each time its step is opened', async () => {
  const { request, fail } = hold('connectOAuth')
  // The mocked cancel makes the held sign-in fail, so the alert comes from the request itself.
  const cancel = vi.spyOn(accounts, 'cancelOAuth').mockImplementation(async () => fail('Sign-in was cancelled.'))
  useUi.getState().setAddAccountOpen(true, 'outlook')
  await button('Cancel sign-in').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Sign-in was cancelled.')
  expect(cancel).toHaveBeenCalledOnce()
  // Exactly one call, although StrictMode mounts the step twice. The request holds nothing but the
  // provider, as no address was asked for.
  expect(request.mock.calls).toEqual([[{ provider: 'outlook' }]])

  // Spying on a method that is already spied on gives the same mock with a new promise, so the
  // first "request" goes on counting: one call before, two after this step is opened again.
  hold('connectOAuth')
  await button('Back to providers').click()
  await button('Outlook').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Continue in your browser')
  expect(request).toHaveBeenCalledTimes(2)
})

// Two requests overlap here: the browser sign-in of a step that was left, and the password request
// of the step that followed.
test('a browser sign-in that was left ends without freeing the step after it', async () => {
  const browser = hold('connectOAuth')
  useUi.getState().setAddAccountOpen(true, 'gmail')
  await expect.element(button('Continue with Google')).toBeEnabled()
  // Google's step waits for its button, whereas Microsoft's starts by itself.
  expect(browser.request).not.toHaveBeenCalled()
  await field('Email address').fill('ann@')
  await button('Continue with Google').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter a valid email address or leave it blank')
  // A lone blank counts as no address: the request below carries only the provider.
  await field('Email address').fill(' ')
  await button('Continue with Google').click()
  expect(browser.request.mock.calls).toEqual([[{ provider: 'gmail' }]])
  await button('Use a Google app password instead').click()

  await field('Email address').fill('ann@gmail.example')
  await field('Password').fill('abcd efgh ijkl mnop')
  const adding = hold('add')
  await button('Add account').click()
  // The older request ends while the newer one runs. The dialog must stay busy, so Escape still
  // does nothing.
  browser.fail('Sign-in was cancelled.')
  await expect.element(button('Checking your mailbox…')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).toBeVisible()

  adding.fail('No.')
  await expect.element(page.getByRole('alert')).toHaveTextContent('No.')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('without a registration the step asks for one, and then waits for its button', async () => {
  // What the bridge reports for a provider without any registration: no client id and the source
  // "none".
  const none = { clientId: '', hasClientSecret: false, tenant: 'common', configured: false, source: 'none' } as const
  vi.spyOn(accounts, 'getOAuthSettings').mockResolvedValue([{ ...none, provider: 'outlook' }])
  const { request } = hold('connectOAuth')
  useUi.getState().setAddAccountOpen(true, 'outlook')
  await page.getByPlaceholder('Application (client) ID').fill(' my-app ')
  // Typing an id isn't enough, it has to be saved before sign-in is possible.
  await expect.element(button('Continue with Microsoft')).toBeDisabled()
  await button('Save Microsoft settings').click()
  await expect.element(button('Continue with Microsoft')).toBeEnabled()
  // Once registered, the step doesn't start by itself as it otherwise would for Microsoft. The
  // user has to press the button.
  expect(request).not.toHaveBeenCalled()
})
