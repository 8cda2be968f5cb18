import type { Locator, Page } from 'playwright-core'
import { INBOX } from '../../src/renderer/store/mail-identity.ts'
import { waitFor } from '../desktop.ts'
import { itemAt } from './random.ts'
import type { Step, UserDeed } from './turns.ts'

/** Nobody waits longer for a button. */
const PATIENCE_MS = 3000
/** A window that has just opened gets more time. */
const START_PATIENCE_MS = 30_000

/** Where a message was last seen. */
export interface Place {
  readonly folder: string
  readonly uid: number
}

/** A row as one sees it. */
export interface ShownRow {
  readonly id: string
  readonly unread: boolean
  readonly starred: boolean
  readonly pinned: boolean
}

/** Someone in front of the window: all they do goes through what is on the screen. */
export class WindowUser {
  /** What they have just dealt with. */
  touched: readonly Place[] = []
  /** The folder whose list is on the screen. */
  shown = INBOX
  private readonly page: Page
  private readonly email: string

  /** Opens the sidebar with the account's folders. */
  static async sitDown(page: Page, email: string): Promise<WindowUser> {
    const user = new WindowUser(page, email)
    const closed = page.getByRole('button', { name: /^Show sidebar/ })
    const folded = page.getByRole('button', { name: 'IMAP', exact: true, expanded: false })
    // What was open the last time opens by itself a moment later, perhaps under one's fingers.
    const isOpen = async () => {
      if (await user.folderList().isVisible()) return true
      const [button] = await closed.or(folded).all()
      await button?.click({ timeout: 500 }).catch(() => {})
      return false
    }
    await waitFor('the folders', isOpen, START_PATIENCE_MS)
    page.setDefaultTimeout(PATIENCE_MS)
    return user
  }

  private constructor(page: Page, email: string) {
    this.page = page
    this.email = email
  }

  /** Answers what they did, for the log, and the folder that they opened. */
  async do({ deed, which }: Step<UserDeed>): Promise<{ readonly told: string; readonly folder?: string }> {
    const [where, what] = which
    const { page } = this
    // Whatever the step before has left open.
    await page.keyboard.press('Escape')
    switch (deed) {
      case 'open a folder': {
        const paths = [INBOX, ...(await this.folders())]
        const folder = itemAt(paths, where) ?? INBOX
        await this.openFolder(folder)
        return { told: `opens ${folder}`, folder }
      }
      case 'refresh':
        await this.refresh()
        return { told: 'refreshes' }
      case 'star':
        return { told: `stars or unstars ${await this.press(where, 's')}` }
      case 'archive':
        return { told: `archives ${await this.press(where, 'e')}` }
      case 'trash':
        return { told: `deletes ${await this.press(where, '#')}` }
      case 'read':
      case 'unread':
        return { told: await this.chooseInMenu(where, /^Mark as (Read|Unread)/) }
      case 'pin':
        return { told: await this.chooseInMenu(where, /^(Pin|Unpin)/) }
      case 'move':
        return { told: await this.moveTo(where, what) }
      case 'archive several':
        return { told: `archives ${await this.pressOnSeveral(where, 'e')}` }
      case 'star several':
        return { told: `stars or unstars ${await this.pressOnSeveral(where, 's')}` }
      case 'report as spam':
        return { told: await this.chooseInReader(where, 'Report spam') }
      case 'snooze':
        return { told: await this.chooseInReader(where, 'Tomorrow morning') }
      case 'undo':
        await page.getByRole('button', { name: 'Undo', exact: true }).last().click({ timeout: 200 })
        return { told: 'takes the last action back' }
      case 'look at older mail':
        await page.locator('[data-mail-list-scroll]').evaluate((list) => list.scrollTo(0, list.scrollHeight))
        return { told: 'scrolls down to older mail' }
    }
  }

  /** The account's folders besides the inbox, as the sidebar lists them. */
  folders(): Promise<string[]> {
    return this.folderList().evaluate((list) => [...list.querySelectorAll('button')].map(({ title }) => title))
  }

  async openFolder(path: string): Promise<void> {
    if (path === INBOX) {
      await this.page
        .getByRole('navigation', { name: 'Mailboxes' })
        .getByRole('button', { name: /^Inbox/ })
        .click()
    } else
      await this.folderList()
        .locator(`button[title=${JSON.stringify(path)}]`)
        .click()
    this.shown = path
  }

  /** Closes the open mail, which would be marked read in a moment. */
  async closeMail(): Promise<void> {
    for (const _ of ['a menu or what is checked', 'the mail']) await this.page.keyboard.press('Escape')
  }

  async closeDialogs(): Promise<void> {
    // Not the composer, which has the role, too, and stays.
    const dialogs = this.page.locator(':is([role="dialog"], [role="alertdialog"])[data-state]')
    await waitFor('the dialogs to close', async () => {
      if ((await dialogs.count()) === 0) return true
      await this.page.keyboard.press('Escape')
      return false
    })
  }

  /** Returns to their list from wherever they are. */
  async goBack(): Promise<void> {
    await this.closeDialogs()
    await this.closeMail()
    const exists = (await this.folders()).includes(this.shown)
    await this.openFolder(exists ? this.shown : INBOX)
  }

  /** Asks the assistant about a mail. Answers which. */
  async askAbout(where: number): Promise<string> {
    const { row, mail } = await this.pick(where)
    await row.click()
    await this.page.keyboard.press('ControlOrMeta+j')
    const assistant = this.page.getByRole('region', { name: 'Pelliwick AI' })
    await assistant.getByRole('textbox').fill('What does it say?')
    await this.page.keyboard.press('Enter')
    await assistant.getByText('It says hello').last().waitFor()
    return mail
  }

  /** For what has to succeed, however loaded the machine is. */
  async patiently<Result>(act: () => Promise<Result>): Promise<Result> {
    this.page.setDefaultTimeout(START_PATIENCE_MS)
    return act().finally(() => this.page.setDefaultTimeout(PATIENCE_MS))
  }

  async refresh(): Promise<void> {
    await this.page.getByRole('button', { name: 'Refresh' }).click()
  }

  /** Goes down the list until there is no more. */
  async loadOlderMail(): Promise<void> {
    const more = this.page.getByRole('button', { name: 'Load older mail' })
    await waitFor(
      'the end of the older mail',
      async () => {
        await this.page.locator('[data-mail-list-scroll]').evaluate((list) => list.scrollTo(0, list.scrollHeight))
        if (await this.page.getByText('Loading older mail…').isVisible()) return false
        if (!(await more.isVisible())) return true
        await more.click({ timeout: 500 }).catch(() => {
          // It loads by itself when it comes into view.
        })
        return false
      },
      60_000
    )
  }

  /** The first rows of the list. */
  async readList(): Promise<readonly ShownRow[]> {
    await this.page.locator('[data-mail-list-scroll]').evaluate((list) => list.scrollTo(0, 0))
    return this.page.getByTestId('mail-row').evaluateAll((rows) =>
      rows
        .toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
        .map((row) => ({
          id: row.getAttribute('data-mail-id') ?? '',
          unread: row.getAttribute('data-unread') === 'true',
          starred: row.querySelector('[aria-label="Starred"]') !== null,
          pinned: row.querySelector('[aria-label="Pinned"]') !== null
        }))
    )
  }

  private folderList(): Locator {
    return this.page.getByRole('group', { name: `${this.email} folders` })
  }

  /** A row of the list, and the mail that stands there. */
  private async pick(where: number): Promise<{ readonly row: Locator; readonly mail: string }> {
    const ids = await this.idsOf(this.page.getByTestId('mail-row'))
    const id = itemAt(ids, where)
    if (id === undefined) {
      await this.openFolder(INBOX)
      throw new Error('the list is empty')
    }
    this.touched = [placeOf(id)]
    const { folder, uid } = placeOf(id)
    return { row: this.page.locator(`[data-mail-id=${JSON.stringify(id)}]`), mail: `${folder} ${uid}` }
  }

  private idsOf(rows: Locator): Promise<string[]> {
    return rows.evaluateAll((all) => all.map((row) => row.getAttribute('data-mail-id') ?? ''))
  }

  private async press(where: number, key: string): Promise<string> {
    const { row, mail } = await this.pick(where)
    await row.click()
    await this.page.keyboard.press(key)
    return mail
  }

  private async pressOnSeveral(where: number, key: string): Promise<string> {
    const first = await this.pick(where)
    const last = await this.pick(Math.min(0.999, where + 0.2))
    await first.row.click({ modifiers: ['ControlOrMeta'] })
    await last.row.click({ modifiers: ['Shift'] })
    this.touched = (await this.idsOf(this.page.locator('[data-checked]'))).map(placeOf)
    await this.page.keyboard.press(key)
    await this.page.keyboard.press('Escape')
    return `${this.touched.length} from ${first.mail} to ${last.mail}`
  }

  private async chooseInMenu(where: number, item: RegExp): Promise<string> {
    const { row, mail } = await this.pick(where)
    await row.click({ button: 'right' })
    const choice = this.page.getByRole('menuitem', { name: item })
    const label = await choice.textContent()
    await choice.click()
    return `chooses “${label}” for ${mail}`
  }

  private async moveTo(where: number, what: number): Promise<string> {
    const { row, mail } = await this.pick(where)
    await row.click({ button: 'right' })
    await this.page.getByRole('menuitem', { name: 'Move to…' }).click()
    const folders = this.page.getByRole('menu').nth(1)
    await folders.waitFor()
    const names = await folders.getByRole('menuitem').allTextContents()
    const name = itemAt(names, what) ?? ''
    await folders.getByRole('menuitem', { name, exact: true }).click()
    return `moves ${mail} to ${name}`
  }

  private async chooseInReader(where: number, item: string): Promise<string> {
    const { row, mail } = await this.pick(where)
    await row.click()
    await this.page.getByRole('button', { name: 'More actions' }).click()
    await this.page.getByRole('menuitem', { name: item }).click()
    return `chooses “${item}” for ${mail}`
  }
}

/** A mail's id ends with its folder and its numbers there. */
function placeOf(id: string): Place {
  const [folder = '', , uid] = id.split(':').slice(-3)
  return { folder, uid: Number(uid) }
}
