/*
 * Drives the whole app shell in a browser, on the demo bridge, through the ways to get AI: signing
 * in, continuing with a mailbox, using an own key and buying credits. Tests open a dialog or a
 * settings page through the UI store, act on it like a user, and then check the screen, the stores
 * or the calls to the bridge. Where timing matters, a bridge method is replaced by one whose
 * promise the test settles itself. Stores and bridge outlive a test, so each one starts with a
 * reset.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { AiAccount, SignInResult } from '../../bridge/ai-account.ts'
import { AppShell } from '../app/app-shell.tsx'
import { runDesktopCommand } from '../app/commands/desktop-commands.ts'
import { useCompose } from '../composer/compose-store.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { DEMO_ACCOUNTS } from '../demo/people.ts'
import { handleAiQuotaError } from '../insights/ai-quota.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { loadAiAccount } from './load-ai-account.ts'
import { useAccountFlow } from './sign-in/account-flow.ts'
import { mailboxPromptOff } from './sign-in/mailbox-prompt-switch.ts'

// Has to come before getBridge is called below.
provideDemoBridge(createDemoBridge)

/**
 * The spies replace methods on this object, which works because the app gets the same bridge.
 */
const { ai } = getBridge()
const MAILBOX = { accountId: 'demo-icloud', email: 'mara.lindqvist@icloud.example' }

/**
 * This is the getter itself, so each ui() reads the state of that moment.
 */
const ui = useUi.getState
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByLabelText(name, { exact: true })
const sees = (text: string) => expect.element(page.getByText(text).first()).toBeVisible()

let root: Root
beforeEach(async () => {
  localStorage.clear()
  useAccountFlow.getState().clear()
  useUi.setState({ ...useUi.getInitialState(), onboardingDismissed: true })
  await ai.removeOwnKey()
  // The key is removed before this, because the answer of signOut becomes the AI state; in the
  // other order, that state could still speak of a key.
  useApp.setState({ ready: true, aiAsked: true, hasAiService: true, accounts: DEMO_ACCOUNTS, ai: await ai.signOut() })
  const frame = document.body.appendChild(document.createElement('div'))
  // Without a height, the frame would be only as high as its content.
  frame.style.height = '100vh'
  root = createRoot(frame)
  root.render(<AppShell />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  // Puts the bridge's own methods back; a mocked sign-in would otherwise answer in the next test,
  // too.
  vi.restoreAllMocks()
})

test('the window stays empty until it is known whether to greet; under the greeting, mail commands rest', async () => {
  // Waits for the first render. Before it there is no main element either, and the check for an
  // empty window would pass for the wrong reason.
  await expect.element(button('Settings')).toBeVisible()
  useApp.setState({ ai: null, aiAsked: false })
  useUi.setState({ onboardingDismissed: false })
  await expect.poll(() => document.querySelector('main')).toBeNull()
  await loadAiAccount()
  await sees('Welcome to Pelliwick')
  // The desktop command and the key are two ways to a new draft, and the greeting must hold back
  // both.
  await runDesktopCommand('compose')
  await userEvent.keyboard('c')
  expect(useCompose.getState().draft).toBeNull()
  // Adding an account is no mail command: it works under the greeting and dismisses it.
  await runDesktopCommand('add-account')
  expect(ui()).toMatchObject({ onboardingDismissed: true, addAccountOpen: true })
})

test('the action that asked for a sign-in runs once, and no offer covers it', async () => {
  // Closing the dialog without signing in has to forget the action, or the later sign-in would run
  // it.
  const dropped = vi.fn()
  ui().openAiSignIn(dropped)
  await button('Close').click()
  // Returns the sign-in state at the time of the call. A single result of null shows that the
  // action ran once, with the dialog already gone.
  const action = vi.fn(() => ui().aiSignIn)
  ui().openAiSignIn(action)
  await button('Use another Google account').click()
  await expect.poll(() => action.mock.results).toEqual([{ type: 'return', value: null }])
  expect(ui().subscriptionPrompt).toBeNull()
  expect(dropped).not.toHaveBeenCalled()
})

test('a refused password is corrected where the keyboard is', async () => {
  // The refusal waits until no input has the focus. The focus on the password at the end must then
  // have been put there by the form, and can't simply have stayed.
  vi.spyOn(ai, 'signIn').mockImplementationOnce(async () => {
    await vi.waitUntil(() => !document.activeElement?.matches('input'))
    throw new Error('Incorrect email or password.')
  })
  ui().openAiSignIn()
  await field('Email').click()
  await userEvent.keyboard('ann@mail.test{Tab}long enoug{Enter}')
  await sees('Incorrect email or password.')
  await expect.element(field('Password')).toHaveFocus()
})

/** A search of the mailbox that ends only when it is cancelled. */
async function searchMailbox() {
  const search = Promise.withResolvers<SignInResult>()
  vi.spyOn(ai, 'signInWithMailbox').mockReturnValue(search.promise)
  const cancel = vi.spyOn(ai, 'cancelMailbox')
  // Cancelling rejects the open search, so callers also see how the app treats that error.
  cancel.mockImplementation(async () => search.reject(new Error('Sign-in was cancelled.')))
  await button('Use another mailbox').click()
  await button(`Continue as ${MAILBOX.email}`).click()
  // Shows that the search is running, and that the keyboard can end it at once.
  await expect.element(button('Cancel')).toHaveFocus()
  return cancel
}

test('a search of the mailbox outlives a change of page, and shows nothing once it is cancelled', async () => {
  ui().openSettings('accounts')
  await searchMailbox()
  ui().openSettings('subscription')
  // Opening another form on another page must not end the search either.
  await button('Add key').click()
  ui().openSettings('accounts')
  await sees('Checking your mailbox…')
  await expect.element(field('Password')).toBeDisabled()
  await button('Cancel').click()
  await expect.element(button('Sign in')).toBeEnabled()
  // The cancelled search failed with an error, but the user asked for that, so no alert may tell
  // of it.
  expect(page.getByRole('alert').query()).toBeNull()
})

// Each row gives a way to open the sign-in and the button that leaves it. Setting
// onboardingDismissed to false brings up the welcome.
test.each([
  ['the dialog is closed', () => ui().openAiSignIn(), 'Close'],
  ['the welcome is skipped', () => useUi.setState({ onboardingDismissed: false }), 'Skip for now'],
  ['an own key is preferred', () => useUi.setState({ onboardingDismissed: false }), 'Use your own key']
])('a search of the mailbox ends when %s', async (_name, open, leave) => {
  open()
  const cancel = await searchMailbox()
  await button(leave).click()
  // Leaving settles the search asynchronously, so the calls are counted only once nothing is
  // running.
  await expect.poll(() => useAccountFlow.getState().running).toBeNull()
  expect(cancel).toHaveBeenCalledOnce()
})

test('a code that was mailed can be typed after the dialog was closed', async () => {
  const cancel = vi.spyOn(ai, 'cancelMailbox')
  // With this answer the search is over and a code is awaited. Closing the dialog then has nothing
  // to cancel, and the step must still be there when it opens again.
  vi.spyOn(ai, 'signInWithMailbox').mockResolvedValue({
    status: 'code-needed',
    email: MAILBOX.email,
    resendAfterSeconds: 0
  })
  ui().openAiSignIn()
  await button('Use another mailbox').click()
  await button(`Continue as ${MAILBOX.email}`).click()
  await sees('Check your email')
  await button('Close').click()
  ui().openAiSignIn()
  await expect.element(field('Code')).toBeEnabled()
  expect(cancel).not.toHaveBeenCalled()
})

test('what the service would refuse is told in the form', async () => {
  ui().openAiSignIn()
  await field('Email').fill('@')
  // One character above the maximum of 128. The form has to tell this itself once the address is
  // corrected.
  await field('Password').fill('x'.repeat(129))
  await button('Sign in').click()
  await sees('Enter a valid email address.')
  await field('Email').fill('ann@mail.test')
  await button('Sign in').click()
  await sees('A password has at most 128 characters.')
})

test('an offer that is cancelled ends both kinds of sign-in, and starts nothing afterwards', async () => {
  // Left open, so that its answer can arrive after the offer was cancelled.
  const search = Promise.withResolvers<SignInResult>()
  vi.spyOn(ai, 'signInWithMailbox').mockReturnValue(search.promise)
  const cancels = [vi.spyOn(ai, 'cancelMailbox'), vi.spyOn(ai, 'cancelGoogle')]
  ui().offerMailboxSignIn(MAILBOX)
  await button('Continue').click()
  await expect.element(button('Cancel')).toHaveFocus()
  // Presses Cancel, which has the focus.
  await userEvent.keyboard('{Enter}')
  // Only the mailbox search is running, but cancelling has to call both, each once.
  for (const cancel of cancels) expect(cancel).toHaveBeenCalledOnce()
  // The late answer still moves the flow on to the code step. It must not open the sign-in dialog,
  // though, nor switch off later offers.
  search.resolve({ status: 'code-needed', email: MAILBOX.email, resendAfterSeconds: 60 })
  await expect.poll(() => useAccountFlow.getState().step.kind).toBe('mailbox-code')
  expect([ui().aiSignIn, mailboxPromptOff()]).toEqual([null, false])
})

test('that an account exists is told in the dialog, not by the settings under it', async () => {
  vi.spyOn(ai, 'signInWithMailbox').mockResolvedValue({ status: 'account-exists', email: MAILBOX.email })
  // The settings hold a sign-in form as well, so the alert and the address are looked for inside
  // the dialog only.
  ui().openSettings('accounts')
  await sees('Pelliwick Account')
  ui().offerMailboxSignIn(MAILBOX)
  await button('Continue').click()
  const dialog = page.getByRole('dialog', { name: 'Sign in to Pelliwick AI' })
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(`An account for ${MAILBOX.email} already exists.`)
  await expect.element(dialog.getByLabelText('Email')).toHaveValue(MAILBOX.email)
})

test('without a service, who asks for AI is shown where a key goes; the key outlives its form', async () => {
  useApp.setState({ hasAiService: false })
  // There is nothing to sign in to, so the request has to lead to the settings where a key is
  // added.
  ui().openAiSignIn(() => {})
  await button('Add key').click()
  await page.getByRole('combobox').selectOptions('Another provider')
  await page.getByLabelText('Base URL').fill('https://models.test/v1/chat/completions')
  await page.getByPlaceholder('Model ID').fill('small')
  await field('API key').fill('a-key-ending-1234')
  await userEvent.keyboard('{Enter}')
  await sees('small · Key ending in 1234')
  // The form and its focused field are gone after saving, so the focus has to move to the button
  // that opens the form again.
  await expect.element(button('Change')).toHaveFocus()

  await button('Change').click()
  // The saved key was for the other provider. Choosing a new one without typing a key has to ask
  // for it.
  await page.getByRole('combobox').selectOptions('OpenAI')
  await button('Check and save').click()
  await sees('Enter your API key.')
})

test('a key that is refused only after the settings were closed is told of', async () => {
  // Held back, so that the settings can be closed while the key is still being checked.
  const answer = Promise.withResolvers<AiAccount>()
  vi.spyOn(ai, 'setOwnKey').mockReturnValue(answer.promise)
  ui().openSettings('subscription')
  await button('Add key').click()
  await field('API key').fill('a-key-ending-1234')
  await userEvent.keyboard('{Enter}')
  await sees('Checking…')
  await userEvent.keyboard('{Escape}')
  // The refusal may come only after the dialog is gone; otherwise the form itself could show it.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  answer.reject(new Error('OpenAI took too long to respond. Please try again.'))
  await sees('OpenAI took too long to respond. Please try again.')
})

test('the prompt for a used-up allowance goes once credits are bought', async () => {
  // The demo bridge signs in here, since the allowance belongs to an account.
  useApp.setState({ ai: await ai.signIn({ email: 'ann@mail.test', password: 'long enough' }) })
  handleAiQuotaError('You have used this month’s Pelliwick AI quota.', 'draft')
  await sees('Need more monthly AI allowance?')
  await button('Buy 150,000 AI tokens').click()
  await expect
    .poll(() => {
      // Plays the user's return to the window after buying. It is sent again at each poll, as a
      // single event could come before the credits do.
      window.dispatchEvent(new Event('focus'))
      return ui().subscriptionPrompt
    })
    .toBeNull()
})
