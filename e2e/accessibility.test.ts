/*
 * Checks with axe-core and the keyboard that the program can be used by everyone. Most tests open
 * the demo from a preview server, each on a page of its own in one shared browser; those that need
 * accounts or agents launch the desktop program beside local servers. Screens are lists of steps:
 * judge() performs one, has violations() examine the page in both themes, and goes on to the next
 * from there. The remaining tests press keys or click, then check where the focus, the typed text
 * or an opened row has ended up.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type Axe from 'axe-core'
import { type Browser, chromium, type Page } from 'playwright-core'
import { type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect, inject, onTestFinished, test } from 'vitest'
import { findChromium } from '../host/chromium.ts'
import type { Theme } from '../src/bridge/system.ts'
import { addMailbox } from './add-mailbox.ts'
import { connectAgent } from './connect-agent.ts'
import { type Desktop, launch, waitFor } from './desktop.ts'
import { addBillingRoutes } from './servers/ai-billing.ts'
import { SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { deliver } from './servers/dovecot.ts'
import { digestAnswer, refusal } from './servers/model.ts'
import { startSmtp } from './servers/smtp.ts'

let server: PreviewServer
let browser: Browser
beforeAll(async () => {
  // Port 0 lets the system pick a free one; openDemo() reads the resulting address from
  // resolvedUrls.
  server = await preview({ preview: { host: '127.0.0.1', port: 0 } })
  const executablePath = findChromium()
  // Empty options leave the choice of the browser to Playwright.
  browser = await chromium.launch(executablePath ? { executablePath } : {})
})
afterAll(async () => {
  // Either may still be undefined here if beforeAll failed halfway.
  await browser?.close()
  await server?.close()
})

/**
 * What a step returns is ignored, so a click, a wait or an evaluation all fit. In a list given to
 * judge(), each entry is one state of the page that gets examined.
 */
type Step = (page: Page) => Promise<unknown>

/**
 * Joins actions into a single step, so that the page is examined only after the last of them. With
 * inTurn(press('Polish'), see('Insert below')), for example, nothing is judged while the answer is
 * still on its way.
 */
const inTurn =
  (...steps: readonly Step[]): Step =>
  async (page) => {
    for (const step of steps) await step(page)
  }
/**
 * A string must match the whole name, while a regular expression matches as it is written. Of
 * several buttons with the same name, the one furthest down the document is taken.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
/**
 * press('Card', 'Done') is one step with two clicks. Each button is looked up and waited for only
 * when its turn comes, so a name may belong to something that the click before it opened.
 */
const press = (...names: readonly (string | RegExp)[]): Step =>
  inTurn(...names.map((name) => (page: Page) => button(page, name).click()))
/**
 * These go to whatever has the focus, so the step before has to leave it in the right place.
 */
const keys = (...names: readonly string[]): Step =>
  inTurn(...names.map((name) => (page: Page) => page.keyboard.press(name)))
/**
 * Unlike button(), this also accepts a part of the item's name.
 */
const choose =
  (name: string): Step =>
  (page) =>
    page.getByRole('menuitem', { name }).click()
/**
 * Replaces what the field holds instead of adding to it, and sends no single key presses.
 */
const fill =
  (label: string, text: string): Step =>
  (page) =>
    page.getByLabel(label, { exact: true }).last().fill(text)
/** What comes late must be there before it can be judged. */
const see =
  (text: string | RegExp): Step =>
  (page) =>
    page.getByText(text).last().waitFor()
/** By its sender, since a summary may take the subject's place at any moment. */
const row = (page: Page, sender: string) => page.getByTestId('mail-row').filter({ hasText: sender }).first()
const open =
  (sender: string): Step =>
  (page) =>
    row(page, sender).click()
/**
 * The text has to be one that shows only once the section is there, since the wait for it is what
 * tells that the section has opened.
 */
const settings = (title: string, text: string) => inTurn(press(title), see(text))

/** Every screen of the demo, by the steps that lead from one to the next. It starts at the inbox. */
const SCREENS: Readonly<Record<string, readonly Step[]>> = {
  'the inbox': [
    see(/^Priya invites/),
    press('Filter'),
    press('Card', 'Done'),
    fill('Search mail', 'no such mail'),
    inTurn(fill('Search mail', ''), press(/^Show sidebar/, 'Gmail')),
    press('Trash')
  ],
  'rows with their menu, and checked ones': [
    (page) => row(page, 'Larkfield Store').click({ button: 'right' }),
    choose('Select'),
    press('Move to…')
  ],
  'an invitation, a file, a notice and a conversation': [
    inTurn(open('Priya Raman'), see('Suggested schedule')),
    press('Add to schedule'),
    open('Cabin & Coast'),
    press('Archive (E)'),
    open('Tomas'),
    press('More actions')
  ],
  'selected words of a mail': [
    inTurn(
      open('Larkfield Store'),
      // Its summary is there: until then the words move down.
      see('Regenerate'),
      (page) => page.frameLocator('iframe').getByText('Thank you for your purchase').click({ clickCount: 3 }),
      see('Translate to English')
    ),
    press('Translate to another language'),
    inTurn(press('Back', 'Explain'), (page) => button(page, 'Try again').waitFor())
  ],
  'a new message, and writing it with AI': [
    inTurn(press('Compose (C)'), (page) => page.getByRole('combobox', { name: 'To' }).fill('tom')),
    inTurn(fill('Message body', 'see you soon'), keys('Shift+Home'), see('Fix grammar')),
    inTurn(press('Polish'), see('Insert below')),
    inTurn(press('Replace'), keys('Shift+Home'), press('Custom edit')),
    inTurn(keys('Escape'), press(/^Output/))
  ],
  'a reply': [inTurn(open('Tomas'), press('Reply', 'Cc', 'Formatting')), press('Minimize')],
  'the assistant': [
    inTurn(keys('Control+j'), see('about your email')),
    press('Attach an email'),
    inTurn(keys('Escape'), press('Find unread emails from this week', / · \d+ (?:results|of \d+)$/), see(/^Copy$/)),
    press('Conversations'),
    inTurn(keys('Escape'), press('New chat', 'Attach an email')),
    inTurn(
      (page) => page.getByRole('dialog').getByText('Priya Raman').click(),
      fill('Ask Pelliwick AI', 'Draft a reply'),
      keys('Enter'),
      see('Open in Compose')
    )
  ],
  'the reply drafts': [
    inTurn(press(/^Show sidebar/, 'Reply drafts'), see('No replies waiting')),
    inTurn(press('Check inbox'), see('Edit in composer'))
  ],
  'the calendar': [
    press(/^Show sidebar/, 'Calendar'),
    press('Calendars', 'Add calendar…'),
    inTurn(fill('Calendar address', 'team.example/all.ics'), press('Add calendar', /^Design review/)),
    press('New schedule'),
    inTurn(fill('Schedule', 'Water the plants'), press('Create schedule', 'Month', 'Calendars'))
  ],
  'the dashboard': [inTurn(press('Dashboard', '30 days'), see('Mail activity'))],
  'the settings': [
    press('Settings', 'Account', 'Change password', /^Edit .+gmail/),
    ...['Notification', 'Inbox', 'Composing', 'Safety', 'Language', 'Shortcuts', 'Advanced', 'About'].map((title) =>
      inTurn(press(title), (page) => page.locator('[role="dialog"] header + div > div > *').first().waitFor())
    )
  ],
  'the plans and an own key': [
    inTurn(press('Settings'), settings('Subscription', 'Your invite code')),
    press('Have a promo or invite code?', 'AI assistant', 'Add key')
  ],
  'smart labels': [
    inTurn(press(/^Show sidebar/, 'Set up smart labels'), see('Add default labels')),
    inTurn(press('Add default labels'), see('Rebuild labels')),
    press('Close', /^Finance/)
  ],
  'label discovery': [
    inTurn(press(/^Show sidebar/, 'Set up smart labels', 'Discover with AI'), see('This uses your AI quota.')),
    inTurn(press('Discover labels'), see('Rebuild labels'))
  ],
  'the offer to sign in with a new mailbox': [
    inTurn(
      press('Settings', 'Account', 'Sign out'),
      see('Forgot password?'),
      // Whoever has signed out isn't asked again.
      (page) => page.evaluate(() => localStorage.removeItem('pelliwick-mailbox-sign-in-prompt')),
      press('Add account', 'iCloud'),
      fill('Email address', 'ann@icloud.example'),
      (page) => page.getByPlaceholder('App password or authorization code').fill('secret'),
      keys('Enter'),
      see('Use this mailbox for Pelliwick AI?')
    )
  ],
  'signing up for AI': [
    inTurn(press('Settings', 'Account', 'Sign out'), see('Forgot password?')),
    inTurn(settings('Subscription', 'Not signed in'), press('Sign in', 'Use another mailbox')),
    inTurn(press('Create a free account', 'Create account'), (page) => page.getByRole('alert').last().waitFor()),
    inTurn(
      fill('Email', 'ann@example.org'),
      fill('Password', 'long enough'),
      fill('Confirm password', 'long enough'),
      keys('Enter'),
      see('Check your email')
    ),
    inTurn(fill('Code', '123456'), keys('Enter'), see('Continue with Free'))
  ],
  'a question': [press('Settings', 'Account', /^More options for .+gmail/), choose('Remove Account…')],
  'adding an account': [
    press('Settings', 'Account', 'Add account'),
    press('Gmail'),
    press('Use a Google app password instead'),
    press('Back to providers', 'IMAP config'),
    inTurn(press('Back to providers', 'School / University mail'), fill('Search schools', 'ox.ac.uk')),
    press(/^University of Oxford/)
  ]
}

/** What the demo doesn't have: a new user's first screens, and a server for agents. */
const FIRST_START: readonly Step[] = [
  see('Skip for now'),
  inTurn(press('Skip for now'), see('Add an account to get started.')),
  inTurn(press('Dashboard'), see('No mailboxes connected')),
  inTurn(press('Settings', 'MCP'), (page) => page.getByLabel('Allow AI agents').click(), see('Copy setup'))
]

/** What axe-core reports without anybody being hindered. */
const ACCEPTED: readonly { readonly rules: readonly string[]; readonly within: string }[] = [
  // The initials of a person, whose name stands beside them.
  { rules: ['color-contrast'], within: '.select-none[aria-hidden="true"]' },
  // These say what they do. What else they show is told by their neighbours or the dialog behind them.
  {
    rules: ['label-content-name-mismatch'],
    within: '[aria-label^="Category "], [aria-label^="Edit "], [aria-label="Provider"]'
  },
  // An open menu hides the window behind it, and has the keyboard to itself.
  {
    rules: ['aria-hidden-focus', 'landmark-one-main', 'page-has-heading-one'],
    within: 'html:has([role="menu"])'
  },
  // Menus and suggestions float above the window and belong to the control that opened them.
  { rules: ['region'], within: '[data-radix-popper-content-wrapper]' }
]

/**
 * Read as text because it has to run inside the page, where it defines the global axe that
 * violations() calls. In this module only the types are imported.
 */
const axeSource = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Judging a screen takes a second, and many times that on a busy machine. */
const timeFor = (steps: readonly Step[]) => ({ timeout: 60_000 + steps.length * 20_000 })

// One after the other: side by side they would only take each other's time.
for (const [name, steps] of Object.entries(SCREENS)) {
  // The time grows with the entries of the list, and an inTurn() counts as one. The inbox has 6,
  // which gives 60,000 + 6 × 20,000 = 180,000 ms.
  test(`everyone can use ${name}`, timeFor(steps), async () => judge(await openDemo(), steps))
}

test('everyone can use the program at its first start', timeFor(FIRST_START), async () => {
  const service = await startAiService()
  // Registered before the launch, so the service stops even if the launch fails. Vitest runs these
  // callbacks in reverse order, so the program closes before the service that it talks to.
  onTestFinished(() => service.stop())
  const program = await launch({ env: service.env, newUser: true })
  onTestFinished(() => program.close())
  await judge(program.page, FIRST_START)
})

test('everyone can use a translation, the offer at the end of the quota and the history of agents', {
  timeout: 200_000
}, async () => {
  const dovecot = inject('dovecot')
  // The process id keeps the mailboxes of different test processes apart on the Dovecot server.
  const email = `everyone.${process.pid}@mail.test`
  const [service, smtp] = await Promise.all([startAiService(), startSmtp({ password: dovecot.password })])
  onTestFinished(() => service.stop())
  onTestFinished(() => smtp.stop())
  addBillingRoutes(service)
  service.addUser(email)
  // Set before the mail is delivered and the program starts, so that the mail's first digest
  // already calls it German. The first step below waits for the notice that says so.
  service.model.answer = () => digestAnswer({ language: 'de' })
  deliver(
    dovecot,
    email,
    `From: Jan <jan@mail.test>\r\nSubject: Hallo\r\nDate: ${new Date().toUTCString()}\r\n\r\nBis morgen.\r\n`
  )
  const { page, desktop, close } = await launch({ env: service.env })
  onTestFinished(close)
  await addMailbox(page, { email, dovecot, smtp })
  await page.evaluate((login) => pelliwick?.ai.signIn(login), { email, password: SERVICE_PASSWORD })
  await page.reload()

  // Polls, because the focus may move a moment after the key. The whole name must equal one of
  // those given.
  const keyboardIsOn = (...names: string[]) =>
    expect.poll(() => focusedName(page), { timeout: 10_000 }).toBeOneOf(names)
  await judge(page, [
    inTurn(see('A summary.'), open('Jan'), see('This email is in German.')),
    async () => {
      // From here on the model refuses with a used-up quota, which brings up the offer of extra
      // credits instead of a translation.
      service.model.answer = () => refusal(402, { code: 'quota_exceeded' })
      // press() puts the focus on the button before it sends the key. A click by mouse wouldn't
      // show whether the keyboard finds its way back once the offer is closed with Escape.
      await button(page, 'Translate to English').press('Enter')
      await see('Extra credits left')(page)
    },
    inTurn(keys('Escape'), () => keyboardIsOn('Show original', 'Try again')),
    async () => {
      // Now the model answers again, so the same translation succeeds on the second try. The focus
      // must then be on 'Show original', because the Enter of the next step is sent to whatever
      // has it.
      service.model.answer = () => 'See you tomorrow.'
      await button(page, 'Try again').press('Enter')
      await see('See you tomorrow.')(page)
      await keyboardIsOn('Show original')
    },
    inTurn(
      keys('Enter'),
      () => keyboardIsOn('Translate to English'),
      press('Settings', 'MCP'),
      () => page.getByLabel('Allow AI agents').click(),
      press('Cursor', 'Copy setup'),
      () => lookUpAsAgent(desktop),
      () => page.getByText('Test agent').scrollIntoViewIfNeeded()
    )
  ])
})

test('a refused form is corrected without the mouse', async () => {
  const page = await openDemo()
  // violations() needs the global axe. Elsewhere judge() loads it, but this test calls
  // violations() directly.
  await page.evaluate(axeSource)
  await press('Settings', 'Account', 'Add account', 'IMAP config')(page)
  const dialog = page.getByRole('dialog').last()
  const fields = { 'IMAP server': 'imap.example.org', 'SMTP server': 'smtp.example.org', Password: 'secret' }
  for (const [label, text] of Object.entries(fields)) await dialog.getByLabel(label, { exact: true }).fill(text)
  await dialog.getByLabel('Email address').fill('mara.lindqvist@gmail.example')
  await page.keyboard.press('Enter')
  await dialog.getByRole('alert').waitFor()
  // Examined while the refusal is showing, so the alert and the marked fields are judged as well.
  expect(await violations(page, 'light')).toEqual([])
  expect(await violations(page, 'dark')).toEqual([])

  // No field is chosen here on purpose of the check: the keys reach the address only if the
  // refusal has moved the focus there. Selecting everything first makes the typed address replace
  // the refused one.
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type('mara@example.org')
  await page.keyboard.press('Enter')
  // The account's edit button carries the corrected address, which proves that the second Enter
  // submitted the form.
  await page.getByRole('button', { name: /^Edit mara@example.org/ }).waitFor()
})

test('the keyboard keeps its place when what it was on goes away', async () => {
  const page = await openDemo()
  // Each pair is a key and a part of the name that the focused element must have afterwards. They
  // build on each other: 'e' takes away the row in focus and the next one, Larkfield Store, gets
  // it; 'r' moves it into a reply, 'T' is typed there, and Control+Enter brings it back to the
  // row.
  const steps = [
    ['j', 'Priya Raman'],
    ['j', 'Pelliwick'],
    ['e', 'Larkfield Store'],
    ['Control+z', 'Larkfield Store'],
    ['?', 'Shortcuts'],
    ['Escape', 'Larkfield Store'],
    ['r', 'Message body'],
    ['T', 'Message body'],
    ['Control+Enter', 'Larkfield Store'],
    ['Escape', 'Larkfield Store'],
    ['Control+/', 'Larkfield Store']
  ] as const
  for (const [key, place] of steps) {
    await page.keyboard.press(key)
    // Waiting for each place before the next key matters, as that key acts on what has the focus.
    // The message names the key in a failure.
    await expect.poll(() => focusedName(page), { message: key, timeout: 10_000 }).toContain(place)
  }

  // The button goes away together with the sidebar, so the focus has to pass to the one that
  // brings the sidebar back.
  await page.getByRole('button', { name: /^Hide sidebar/ }).press('Enter')
  await expect.poll(() => focusedName(page)).toContain('Show sidebar')
  await page.keyboard.press('j')
  // With the focus inside the opened mail instead of on the list, 'j' must still lead on to the
  // next row.
  await page.getByTitle('Message body').focus()
  await page.keyboard.press('j')
  await expect.poll(() => focusedName(page)).toContain('Papertrail')
})

test('what is typed right after the key for a reply is its text, and no key of the mail', async () => {
  const page = await openDemo()
  await open('Tomas')(page)
  // Not awaited, so the keys follow each other without waiting for the reply to open. The 'r'
  // opens it, and the other six, 'es#jx/', must all arrive in its text, although 'e' and 'j' are
  // keys of the list too.
  for (const key of 'res#jx/') void page.keyboard.press(key)
  const text = page.getByRole('textbox', { name: 'Message body' })
  await expect.poll(() => text.innerText(), { timeout: 10_000 }).toBe('es#jx/')
  // Had the 'j' reached the list, another row would be the current one.
  expect(await row(page, 'Tomas').getAttribute('aria-current')).toBe('true')
})

test('the list is where it was when a mail that hid it is closed', async () => {
  const page = await openDemo()
  const last = page.getByTestId('mail-row').last()
  // Kept before the click, because the locator is evaluated anew at each use and could find a
  // different last row later.
  const mailId = await last.getAttribute('data-mail-id')
  await last.click()
  await press('Expand reader')(page)
  await button(page, 'Show mail list').waitFor()
  await page.keyboard.press('Escape')
  // The focus can be on this row only if the list shows it again, so the id of the focused element
  // tells both.
  await expect
    .poll(() => page.evaluate(() => (document.activeElement as HTMLElement | null)?.dataset.mailId))
    .toBe(mailId)
})

test('a button that rests while it works has the keyboard again afterwards', async () => {
  const page = await openDemo()
  await inTurn(press(/^Show sidebar/, 'Reply drafts'), see('No replies waiting'))(page)
  // Pressed by keyboard, so that the button has the focus when its work begins.
  await button(page, 'Check inbox').press('Enter')
  await see('Edit in composer')(page)
  // Compared as a whole, so the button must also bear its usual name again.
  await expect.poll(() => focusedName(page)).toBe('Check inbox')
})

test('on a quiet screen, a row that is opened stays in sight while the list gets narrow', async () => {
  const page = await openDemo()
  await page.setViewportSize({ width: 1080, height: 640 })
  await inTurn(open('Copperpay'), see('View the payment'))(page)
  // Measured from the top of the viewport, whose height was set to 640 above: at 640 or less, the
  // row's lower edge isn't cut off. Polled, since the list may still be getting narrower when the
  // mail shows.
  const bottom = () => row(page, 'Copperpay').evaluate((element) => element.getBoundingClientRect().bottom)
  await expect.poll(bottom).toBeLessThanOrEqual(640)
})

/** With the setup that was copied: one lookup that succeeds and one that fails. */
async function lookUpAsAgent(desktop: Desktop): Promise<void> {
  // Reads the first text that the program copied, so nothing else may be copied before the setup.
  // The text is JSON with the server's entry under mcpServers.
  const setup = JSON.parse(await waitFor('the setup', () => desktop.copied[0])).mcpServers.pelliwick
  const agent = await connectAgent(setup)
  await agent.callTool({ name: 'list_todos', arguments: {} })
  await agent.callTool({ name: 'read_mail', arguments: { id: 'none' } })
  await agent.close()
}

function focusedName(page: Page): Promise<string> {
  return page.evaluate(() => {
    // An aria-label comes first; without one, all the text inside the element counts. That can be
    // more than a sender's name, which is why rows are compared with toContain.
    const { ariaLabel, textContent } = document.activeElement ?? document.body
    return ariaLabel ?? textContent
  })
}

async function openDemo(): Promise<Page> {
  // In a context of its own, and so with mail of its own.
  const page = await browser.newPage({ reducedMotion: 'reduce', viewport: { width: 1280, height: 800 } })
  // Closes the context as well, since browser.newPage() made it for this page alone.
  onTestFinished(() => page.close())
  await page.goto(server.resolvedUrls?.local[0] ?? '')
  await row(page, 'Tomas').waitFor({ state: 'attached' })
  // The other mailboxes' mail may come later, and between the rows that are there.
  await button(page, 'Refresh').locator('.animate-spin').waitFor({ state: 'detached' })
  return page
}

async function judge(page: Page, steps: readonly Step[]): Promise<void> {
  // Loaded once for all the steps, so none of them may reload the page or leave it: the global axe
  // would be gone.
  await page.evaluate(axeSource)
  for (const [index, step] of steps.entries()) {
    await step(page)
    // Dark comes second and isn't undone, so the next step begins in the dark theme.
    const found = [...(await violations(page, 'light')), ...(await violations(page, 'dark'))]
    // A soft expectation lets the remaining steps run, so that one run reports the findings of
    // them all. A step that throws still ends the test, as the later ones build on it.
    expect.soft(found, `after step ${index + 1}`).toEqual([])
  }
}

async function violations(page: Page, theme: Theme): Promise<readonly string[]> {
  // What fades in has no contrast yet. Some of it is moved by the page itself, which no list of animations has.
  await page.waitForFunction(() => {
    // Only an opacity in the style attribute is looked at. An element may stay below 1 if it has
    // no text, since there is no contrast to judge in it.
    const fading = document.querySelectorAll<HTMLElement>('[style*="opacity"]:not([data-radix-focus-guard])')
    return Array.from(fading).every(({ style, textContent }) => style.opacity === '1' || textContent === '')
  })
  // The function runs in the page and can't see this module, so the exceptions and the theme are
  // passed in. What it returns must survive the way back, hence strings instead of elements.
  return page.evaluate(
    async ({ accepted, theme }) => {
      document.documentElement.classList.add('theme-switching')
      document.documentElement.dataset.theme = theme
      // Animations that repeat for ever, like a spinner's, are left out because their finished
      // promise would never settle. It rejects when an animation is cancelled, for instance
      // because its element is removed, and allSettled() takes that as an end too.
      const fading = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1)
      await Promise.allSettled(fading.map(({ finished }) => finished))
      const { axe } = globalThis as unknown as { readonly axe: typeof Axe }
      const results = await axe.run(
        // The window behind a dialog or menu has its own turn.
        { exclude: [['#root > [aria-hidden="true"]']] },
        {
          resultTypes: ['violations'],
          elementRef: true,
          // A mail's frame runs no script and would be waited for in vain; no rule in use needs the style sheets.
          iframes: false,
          preload: false,
          // Only colours differ between the themes.
          ...(theme === 'dark' && { runOnly: ['color-contrast'] })
        }
      )
      // A notice may have begun to fade out meanwhile, or have gone.
      const isLeaving = (element?: Element) =>
        element && !(element.isConnected && !element.closest('[style*="opacity"]:not([style*="opacity: 1"])'))
      // Both filters rely on the elements that elementRef adds to the results. An exception
      // applies only if its rule and its place both match: low contrast in hidden initials is
      // dropped, while a different rule broken there is still reported. closest() begins at the
      // element itself, so the selector may name it or anything around it.
      return results.violations.flatMap(({ id, nodes }) =>
        nodes
          .filter(({ element }) => !isLeaving(element))
          .filter(
            ({ element }) => !accepted.some(({ rules, within }) => rules.includes(id) && element?.closest(within))
          )
          .map(({ html, failureSummary }) => `${theme}: ${id}: ${html}\n${failureSummary}`)
      )
    },
    { accepted: ACCEPTED, theme }
  )
}
