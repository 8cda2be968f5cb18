import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type Axe from 'axe-core'
import { type Browser, chromium, type Page } from 'playwright-core'
import { type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../host/chromium.ts'
import type { Theme } from '../src/bridge/system.ts'

let server: PreviewServer
let browser: Browser
beforeAll(async () => {
  server = await preview({ preview: { host: '127.0.0.1', port: 0 } })
  const executablePath = findChromium()
  browser = await chromium.launch(executablePath ? { executablePath } : {})
})
afterAll(async () => {
  await browser?.close()
  await server?.close()
})

type Step = (page: Page) => Promise<unknown>

const press =
  (...names: readonly (string | RegExp)[]): Step =>
  async (page) => {
    for (const name of names) await page.getByRole('button', { name, exact: true }).last().click()
  }
const open =
  (subject: string): Step =>
  (page) =>
    page.getByText(subject).first().click()

/** Every screen, by the steps that lead from one to the next. It starts at the inbox. */
const SCREENS: Readonly<Record<string, readonly Step[]>> = {
  'the inbox': [
    async () => {},
    press('Filter'),
    press('Card', 'Done'),
    (page) => page.getByLabel('Search mail').fill('no such mail')
  ],
  'the sidebar and an empty folder': [press(/^Show sidebar/, 'Gmail'), press('Trash')],
  'rows with their menu, and checked ones': [
    (page) => page.getByText('Your receipt from').click({ button: 'right' }),
    (page) => page.getByRole('menuitem', { name: 'Select' }).click(),
    press('Move to…')
  ],
  'an invitation, a file, a notice and a conversation': [
    open('Invitation: Reading room'),
    open('Your stay at Fjord House'),
    press('Archive (E)'),
    open('Checklist for the lamp test'),
    press('More actions')
  ],
  'a new message': [press('Compose (C)'), (page) => page.getByRole('combobox', { name: 'To' }).fill('tom')],
  'a reply': [open('Checklist for the lamp test'), press('Reply', 'Cc', 'Formatting'), press('Minimize')],
  'the settings': [
    press('Settings', 'Account', /^Edit .+gmail/),
    ...['Notification', 'Inbox', 'Composing', 'Safety', 'MCP', 'Shortcuts', 'Advanced', 'About'].map((title) =>
      press(title)
    )
  ],
  'the calendar': [
    press(/^Show sidebar/, 'Calendar'),
    press('Calendars', 'Add calendar…'),
    async (page) => {
      await page.getByLabel('Calendar address').fill('team.example/all.ics')
      await press('Add calendar', /^Design review/)(page)
    },
    press('New schedule'),
    async (page) => {
      await page.getByLabel('Schedule', { exact: true }).fill('Water the plants')
      await press('Create schedule', 'Month', 'Calendars')(page)
    }
  ],
  'the dashboard': [
    async (page) => {
      await press('Dashboard', '30 days')(page)
      await page.getByText('Mail activity').waitFor()
    }
  ],
  'a question': [press('Settings', 'Account', /^More options for .+gmail/), open('Remove Account…')],
  'adding an account': [
    press('Settings', 'Account', 'Add account'),
    press('Gmail'),
    press('Back to providers', 'IMAP config'),
    press('Back to providers', 'School / University mail')
  ]
}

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

const axeSource = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

test.concurrent.for(Object.entries(SCREENS))('everyone can use %s', async ([, steps], { expect }) => {
  const page = await openDemo()
  await page.evaluate(axeSource)
  for (const step of steps) {
    await step(page)
    expect.soft(await violations(page, 'light')).toEqual([])
    expect.soft(await violations(page, 'dark')).toEqual([])
  }
  await page.close()
})

test('a refused form is corrected without the mouse', async () => {
  const page = await openDemo()
  await page.evaluate(axeSource)
  await press('Settings', 'Account', 'Add account', 'IMAP config')(page)
  const dialog = page.getByRole('dialog').last()
  const fields = { 'IMAP server': 'imap.example.org', 'SMTP server': 'smtp.example.org', Password: 'secret' }
  for (const [label, text] of Object.entries(fields)) await dialog.getByLabel(label, { exact: true }).fill(text)
  await dialog.getByLabel('Email address').fill('mara.lindqvist@gmail.example')
  await page.keyboard.press('Enter')
  await dialog.getByRole('alert').waitFor()
  expect(await violations(page, 'light')).toEqual([])
  expect(await violations(page, 'dark')).toEqual([])

  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type('mara@example.org')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^Edit mara@example.org/ }).waitFor()
  await page.close()
})

test('the keyboard keeps its place when what it was on goes away', async () => {
  const page = await openDemo()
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
    await expect.poll(() => focusedName(page), { message: key, timeout: 10_000 }).toContain(place)
  }

  await page.getByRole('button', { name: /^Hide sidebar/ }).press('Enter')
  await expect.poll(() => focusedName(page)).toContain('Show sidebar')
  await page.keyboard.press('j')
  await page.getByTitle('Message body').focus()
  await page.keyboard.press('j')
  await expect.poll(() => focusedName(page)).toContain('Papertrail')
  await page.close()
})

function focusedName(page: Page): Promise<string> {
  return page.evaluate(() => {
    const { ariaLabel, textContent } = document.activeElement ?? document.body
    return ariaLabel ?? textContent
  })
}

async function openDemo(): Promise<Page> {
  // In a context of its own, and so with mail of its own.
  const page = await browser.newPage({ reducedMotion: 'reduce', viewport: { width: 1280, height: 800 } })
  await page.goto(server.resolvedUrls?.local[0] ?? '')
  await page.getByText('Checklist for the lamp test').waitFor({ state: 'attached' })
  return page
}

async function violations(page: Page, theme: Theme): Promise<readonly string[]> {
  // What fades in has no contrast yet. Some of it is moved by the page itself, which no list of animations has.
  await page.waitForFunction(() => {
    const fading = document.querySelectorAll<HTMLElement>('[style*="opacity"]:not([data-radix-focus-guard])')
    return Array.from(fading).every(({ style }) => style.opacity === '1')
  })
  return page.evaluate(
    async ({ accepted, theme }) => {
      document.documentElement.classList.add('theme-switching')
      document.documentElement.dataset.theme = theme
      const fading = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1)
      await Promise.allSettled(fading.map(({ finished }) => finished))
      const { axe } = globalThis as unknown as { readonly axe: typeof Axe }
      const results = await axe.run(
        // The window behind a dialog or menu has its own turn.
        { exclude: [['#root > [aria-hidden="true"]']] },
        // Only colours differ between the themes.
        { resultTypes: ['violations'], elementRef: true, ...(theme === 'dark' && { runOnly: ['color-contrast'] }) }
      )
      // A notice may have begun to fade out meanwhile, or have gone.
      const isLeaving = (element?: Element) =>
        element && !(element.isConnected && !element.closest('[style*="opacity"]:not([style*="opacity: 1"])'))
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
