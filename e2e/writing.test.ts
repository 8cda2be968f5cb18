/*
 * Writes and edits a single reply in the composer of one running program, while each test decides
 * what the model says and when. The setup hands summaries to the model's usual answer and sends
 * every other call to the current answer, after noting it in the list of calls. That list is
 * emptied before each test, but the text, its undo history and the open composer carry over. So
 * the tests must run in order, and the text that one ends with is what the next one expects.
 */
import { afterAll, beforeAll, beforeEach, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { deliver } from './servers/dovecot.ts'
import { events, type ModelAnswer, type ModelCall, refusal, silence } from './servers/model.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// One reply, written with the AI's help. Each test goes on where the one before has ended.

const dovecot = inject('dovecot')
const ME = `writing.${process.pid}@mail.test`
const PATIENTLY = { timeout: 20_000 }

let program: Launched
let smtp: Smtp
let service: AiServiceServer
/**
 * Read when a call comes in, so a test sets it before the step that makes the program ask.
 */
let answer: ModelAnswer
/** What the composer has asked for; summaries go on beside it. */
const calls: ModelCall[] = []

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ deliverTo: dovecot, password })
  service = await startAiService()
  service.addUser(ME)
  // The usual answer is taken out before it is replaced; looked up later, the new function would
  // call itself without end.
  const summarize = service.model.answer
  service.model.answer = (call) => {
    // Summaries ask for a response format and the composer's calls do not. Kept out of the list,
    // they cannot upset the counts and positions that the tests check.
    if (call.body.response_format) return summarize(call)
    calls.push(call)
    return answer(call)
  }
  const headers = `From: Ann <ann@mail.test>\r\nTo: <${ME}>\r\nSubject: Lunch\r\nDate: ${new Date().toUTCString()}`
  // The PIN is there for the first test, which expects it to be blanked out in what the model is
  // told.
  deliver(dovecot, ME, `${headers}\r\n\r\nLunch on Friday? The door's PIN is 7391.\r\n`)
  program = await launch({ env: service.env })
  await addMailbox(program.page, { email: ME, displayName: 'Mara Lind', dovecot, smtp })
  await program.page.reload()
})
afterAll(async () => {
  await program.close()
  await Promise.all([smtp.stop(), service.stop()])
})
beforeEach(() => {
  // Shortening the array empties the very one that the model's handler pushes to.
  calls.length = 0
})

const control = (name: string) => program.page.getByRole('button', { name, exact: true })
const field = (name: string) => program.page.getByRole('textbox', { name, exact: true })
const body = () => field('Message body')
const instruction = () => field('Tell AI what to write')
const shown = (text: string) => program.page.getByText(text).first().waitFor()
/**
 * Compares all paragraphs exactly and polls, because answers arrive in pieces.
 */
const bodyReads = (...paragraphs: readonly string[]) =>
  expect.poll(() => body().locator('p').allInnerTexts(), PATIENTLY).toEqual(paragraphs)
async function press(...keys: readonly string[]): Promise<void> {
  for (const key of keys) await program.page.keyboard.press(key)
}

/** The model says this much, and the rest when it is let go on. */
function pauseAfter(beginning: string): PromiseWithResolvers<string> {
  // Resolving adds the last piece and ends the answer, rejecting breaks the stream after its
  // beginning, and leaving it alone keeps the run going for tests that stop it or reload the page.
  const rest = Promise.withResolvers<string>()
  async function* pieces() {
    yield beginning
    yield await rest.promise
  }
  answer = () => events(pieces())
  return rest
}

async function instruct(words: string): Promise<void> {
  await instruction().fill(words)
  await press('Enter')
}

test('a draft that was asked for without an account is written after the sign-in', async () => {
  const { page } = program
  await page.getByTestId('mail-row').click()
  await page.frameLocator('iframe').getByText('Lunch on Friday?').waitFor()
  await press('r')
  await control('Writing Style').click()
  await page.getByText('Respectful and traditional').click()
  await control('Output: Auto').click()
  await page.getByText('Deutsch').click()
  // The pause must be in place before the instruction, since the draft starts by itself after the
  // sign-in, with no second submit.
  const rest = pauseAfter('Liebe Ann,')
  await instruct('say yes')
  await page.getByLabel('Email', { exact: true }).fill(ME)
  await page.getByLabel('Password', { exact: true }).fill(SERVICE_PASSWORD)
  await press('Enter')

  await bodyReads('Liebe Ann,')
  // The answer is held half-way here, so this checks that an unfinished draft cannot be sent.
  expect(await control('Send').isDisabled()).toBe(true)
  // What is typed elsewhere meanwhile stays there.
  await field('Subject').click()
  rest.resolve('\n\nja, gern.')
  await bodyReads('Liebe Ann,', 'ja, gern.')
  // A finished run clears the instruction; the test of the broken line checks that a failed one
  // keeps it.
  expect(await instruction().inputValue()).toBe('')
  expect(await field('Subject').evaluate((input) => input.matches(':focus'))).toBe(true)
  expect(calls).toHaveLength(1)
  // The s flag lets the pattern run across lines, so it checks the order as well: mode, style,
  // language, name, mail and at last the instruction.
  expect(calls[0]?.user).toMatch(/^Mode: reply\nStyle: formal\n.*German.*"Mara".*PIN is \[redacted code].*say yes/s)
})

test('a rewrite is one undo step, finished or stopped, and what was typed before still has its own', async () => {
  await body().click()
  // This gives the typed sign an undo step of its own, which must still be there after both
  // rewrites.
  await press('Control+End', '!')
  answer = () => 'One two three.\n\nFour five.'
  await instruct('count')
  await bodyReads('One two three.', 'Four five.')
  await instruction().waitFor()
  expect(calls[0]?.user).toMatch(/^Mode: rewrite.*<current_draft>\nLiebe Ann,\n\nja, gern.!\n/s)
  await press('Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.!')

  pauseAfter('Half a')
  await instruction().fill('again')
  // The second click must neither start another run nor stop the first: the half text stays, and
  // Stop is still there to be clicked.
  await control('Generate').dblclick({ delay: 50 })
  await bodyReads('Half a')
  await control('Stop').click()
  // The rewrite before was calls[0] in this test, so the stopped one is calls[1]. Its signal shows
  // that the stop reaches the server and not just the page.
  await expect.poll(() => calls[1]?.signal.aborted, PATIENTLY).toBe(true)
  await press('?')
  await bodyReads('Half a?')
  // The first undo takes back the question mark and the second the whole stopped rewrite. A third,
  // below, takes back the sign that was typed at the start.
  await press('Control+z', 'Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.!')
  await press('Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.')
})

test('a line that breaks or an answer that is cut leaves the text and its history as they were', async () => {
  await press('.')
  const rest = pauseAfter('Something else')
  await instruct('change it')
  await bodyReads('Something else')
  // Breaks the stream after text has been shown, so the composer has to put the former text back.
  rest.reject(new Error('cut'))
  await bodyReads('Liebe Ann,', 'ja, gern..')
  await expect.poll(() => instruction().inputValue(), PATIENTLY).toBe('change it')
  await press('Control+j')
  await instruction().waitFor({ state: 'detached' })
  await press('Escape')
  // The instruction also survives the time when the assistant takes the composer's place.
  expect(await instruction().inputValue()).toBe('change it')

  // The stream ends properly but gives length as its reason, which must count as a failure
  // although no error occurs.
  answer = () => events(['Dear'], 'length')
  await instruct('longer')
  await shown('The AI cut the draft short, so your text stays.')
  await bodyReads('Liebe Ann,', 'ja, gern..')
  // A single undo removes the full stop typed at the start, so neither failed run has left a step
  // in the history.
  await press('Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.')
})

test('a rewrite that ends while the assistant stands in the composer’s place can still be undone', async () => {
  const rest = pauseAfter('Not')
  await instruct('change it')
  await bodyReads('Not')
  await press('Control+j')
  // Only when the editor is out of the page may the rest arrive; otherwise the test would show
  // nothing new.
  await body().waitFor({ state: 'detached' })
  rest.resolve(' mine.')
  await field('Ask Pelliwick AI').fill('meanwhile')
  await press('Escape')
  await bodyReads('Not mine.')
  await instruction().waitFor()
  await body().press('Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.')
})

test('a long draft keeps its end in view, and the user writes on there', async () => {
  // Sixty short paragraphs come before the last one, so the draft is taller than its view.
  const rest = pauseAfter(`${'A line.\n\n'.repeat(60)}The end`)
  await instruct('at length')
  const end = body().getByText('The end')
  const isInView = () =>
    end.evaluate((line) => {
      // Looks up what is drawn just inside the line's left edge at half its height. Outside the
      // window there is nothing, and under another element it is that element, so both count as
      // not in view.
      const { x, y, height } = line.getBoundingClientRect()
      return line.contains(document.elementFromPoint(x + 1, y + height / 2))
    })
  await expect.poll(isInView, PATIENTLY).toBe(true)
  rest.resolve('.')
  await instruction().waitFor()
  // Typed without a click, so it lands after the full stop only if the caret was left at the end
  // of the draft.
  await press('!')
  await expect.poll(() => end.innerText(), PATIENTLY).toBe('The end.!')
  await press('Control+z', 'Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.')
})

test('two quick submits are one run, and a page that ends in its middle has kept the user’s text', async () => {
  pauseAfter('Never finished')
  await instruction().fill('once')
  // Both submits happen within one script in the page, before it can redraw or disable anything in
  // between.
  await instruction().evaluate((input: HTMLInputElement) => {
    input.form?.requestSubmit()
    input.form?.requestSubmit()
  })
  await bodyReads('Never finished')
  await program.page.reload()
  await bodyReads('Liebe Ann,', 'ja, gern.')
  expect(calls).toHaveLength(1)
})

/**
 * Leaves the last line selected and the tools for it on screen. Shift+Home goes back to the start
 * of the visible line, so the last paragraph must be short enough not to wrap.
 */
async function selectLastLine(): Promise<void> {
  await body().focus()
  await press('Control+End', 'Shift+Home')
  await control('Fix grammar').waitFor()
}

test('selected text is polished and put back with the keyboard alone, as one undo step', async () => {
  await selectLastLine()
  answer = () => 'Ja, sehr gern.'
  // The first Tab leads from the text into the tools and Enter takes the one it lands on; the
  // recorded call shows that this is polishing.
  await press('Tab', 'Enter')
  await shown('Polished')
  // Keys that act on mail elsewhere do nothing here.
  await press('e', 'Tab', 'Tab', 'Enter')
  await bodyReads('Liebe Ann,', 'Ja, sehr gern.')
  expect(calls[0]?.user).toBe('Action: polish\n\n<selected_text>\nja, gern.\n</selected_text>')
  // The mail is still in the list, so the letter typed above has not acted on it.
  expect(await program.page.getByTestId('mail-row').count()).toBe(1)
  await press('Control+z')
  await bodyReads('Liebe Ann,', 'ja, gern.')
})

test('it is translated, explained, and changed in the user’s own words', async () => {
  await selectLastLine()
  answer = () => 'Oui, volontiers.'
  await control('Translate').click()
  await control('Français').click()
  await control('Insert below').click()
  // The inserted line is now the last one, so the next selection takes the French text and not the
  // German.
  await bodyReads('Liebe Ann,', 'ja, gern.', 'Oui, volontiers.')

  await selectLastLine()
  answer = () => 'French for “yes, gladly”.'
  await control('Explain').click()
  await shown('French for')
  // An explanation is not meant for the mail, so there must be no way to put it in place of the
  // text.
  expect(await control('Replace').count()).toBe(0)
  await press('Escape')

  answer = () => refusal(400, { code: 'invalid_request', message: 'Not like that.' })
  await control('Custom edit').click()
  await program.page.keyboard.type('louder')
  await press('Control+Enter')
  await program.page.getByRole('form', { name: 'Edit selected text' }).getByRole('alert').waitFor()
  answer = () => 'OUI!'
  await control('Polish').click()
  await bodyReads('Liebe Ann,', 'ja, gern.', 'OUI!')
  // The words were typed once, before the refusal, and the last call still carries them.
  expect(calls.at(-1)?.user).toContain('<instruction>\nlouder\n')
})

test('an answer that comes after the user has gone on changes nothing', async () => {
  await selectLastLine()
  const late = Promise.withResolvers<string>()
  answer = () => late.promise
  await control('Custom edit').click()
  await program.page.keyboard.type('quieter')
  await press('Control+Enter')
  // The first edit must have reached the model before it is stopped, or there would be no late
  // answer.
  await expect.poll(() => calls.length, PATIENTLY).toBe(1)
  await control('Stop').click()
  await press('Escape')
  answer = silence
  await control('Shorter').click()
  // The stopped edit gets its answer while a second one runs on the same text, where it could most
  // easily be taken for that one's result.
  late.resolve('oui')
  await expect.poll(() => calls.length, PATIENTLY).toBe(2)
  await shown('Shortening…')
  // Typing replaces the selected text and must also end the edit that was running for it.
  await press('X')
  await bodyReads('Liebe Ann,', 'ja, gern.', 'X')
  await program.page.getByText('Shortening…').waitFor({ state: 'detached' })
})

test('a quota that is used up brings the plans, for an edit as for a draft', async () => {
  // Asks for the open state, so a dialog that is still closing after the first Escape is not taken
  // for the second one.
  const plans = program.page.locator('[role="dialog"][data-state="open"]')
  answer = () => refusal(402, { code: 'quota_exceeded' })
  await selectLastLine()
  await control('Shorter').click()
  await plans.waitFor()
  await press('Escape')
  await control('Upgrade plan').waitFor()

  await instruct('anything')
  await plans.waitFor()
  await press('Escape')
  await bodyReads('Liebe Ann,', 'ja, gern.', 'X')
})
