import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type Axe from 'axe-core'
import { type Browser, chromium, type Page } from 'playwright-core'
import { type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../host/chromium.ts'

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

type Steps = (page: Page) => Promise<unknown>

const press =
  (...names: readonly (string | RegExp)[]): Steps =>
  async (page) => {
    for (const name of names) await page.getByRole('button', { name, exact: true }).last().click()
  }
const open =
  (subject: string): Steps =>
  (page) =>
    page.getByText(subject).first().click()
const settings = (title: string) => press('Settings', title)
const addAccount = (provider: string) => press('Settings', 'Account', 'Add account', provider)
const inOrder =
  (...steps: readonly Steps[]): Steps =>
  async (page) => {
    for (const step of steps) await step(page)
  }

/** Every screen, and how to get there from the inbox. */
const SCREENS: Readonly<Record<string, Steps>> = {
  'the inbox': async () => {},
  'the inbox as cards': press('Filter', 'Card', 'Done'),
  'a search without result': (page) => page.getByLabel('Search mail').fill('no such mail'),
  'the filter': press('Filter'),
  'the sidebar with folders': press(/^Show sidebar/, 'Gmail'),
  'an empty folder': press(/^Show sidebar/, 'Trash'),
  'the menu of a row': (page) => page.getByText('Your receipt from').click({ button: 'right' }),
  'checked rows': inOrder(
    (page) => page.getByText('Your receipt from').click({ modifiers: ['Control'] }),
    press('Move to…')
  ),
  'an invitation': open('Invitation: Reading room'),
  'a mail with a file': open('Your stay at Fjord House'),
  'a conversation': inOrder(open('Checklist for the lamp test'), press('More actions')),
  'a new message': inOrder(press('Compose (C)'), (page) => page.getByRole('combobox', { name: 'To' }).fill('tom')),
  'a reply': inOrder(open('Checklist for the lamp test'), press('Reply', 'Cc', 'Formatting')),
  'a notice': inOrder(open('Build passed'), press('Archive (E)')),
  'a question': inOrder(press('Settings', 'Account', /^More options for .+gmail/), (page) =>
    page.getByText('Remove Account…').click()
  ),
  'the accounts': press('Settings', 'Account', /^Edit .+gmail/),
  'the notifications': settings('Notification'),
  'the layouts': settings('Inbox'),
  'the signatures': settings('Composing'),
  'the safety settings': settings('Safety'),
  'the languages': settings('Language'),
  'the shortcuts': settings('Shortcuts'),
  'the advanced settings': settings('Advanced'),
  'the program itself': settings('About'),
  'the providers': press('Settings', 'Account', 'Add account'),
  'a browser sign-in': addAccount('Gmail'),
  'a password sign-in': inOrder(addAccount('IMAP config')),
  'a school': addAccount('School / University mail')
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
  await steps(page)
  await page.evaluate(axeSource)
  expect.soft(await violations(page), 'light').toEqual([])
  await page.evaluate(() => {
    const root = document.documentElement
    root.classList.add('theme-switching')
    root.dataset.theme = 'dark'
  })
  expect.soft(await violations(page, ['color-contrast']), 'dark').toEqual([])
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

function violations(page: Page, only?: readonly string[]): Promise<readonly string[]> {
  return page.evaluate(
    async ({ accepted, only }) => {
      // What fades in has no contrast yet.
      const fading = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1)
      await Promise.allSettled(fading.map(({ finished }) => finished))
      const { axe } = globalThis as unknown as { readonly axe: typeof Axe }
      const results = await axe.run({
        resultTypes: ['violations'],
        elementRef: true,
        ...(only && { runOnly: [...only] })
      })
      return results.violations.flatMap(({ id, nodes }) =>
        nodes
          .filter(
            ({ element }) => !accepted.some(({ rules, within }) => rules.includes(id) && element?.closest(within))
          )
          .map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`)
      )
    },
    { accepted: ACCEPTED, only }
  )
}
