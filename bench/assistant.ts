/*
 * Measures the assistant panel while the model has mail searched and while a long answer streams
 * in. The bench plays the model's part by replacing `model.chat`: for a search it answers first
 * with a tool call and then with one paragraph, for streaming with sixty paragraphs. Every
 * question goes through `ask`, which waits for one more copy button than before. The comparisons
 * share that count and the open panel, so they have to run one after the other.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { events } from '../e2e/servers/model.ts'
import { compare } from './compare.ts'
import { longestTask } from './measure.ts'
import type { BenchedModel } from './summaries.ts'

const SEARCH = `<tool_call>${JSON.stringify({ name: 'search_mail', arguments: { query: 'concert seats' } })}</tool_call>`
const PARAGRAPH = 'Ann could get **four seats** in the second row, and asks whether she shall keep them [m1].\n\n'

/** A question for which the model has all mail searched, and a long answer. */
export async function benchAssistant(page: Page, model: BenchedModel): Promise<void> {
  // Not by role: finding that would be a long task of the page in itself.
  const panel = page.locator('[aria-label="Pelliwick AI"]')
  const copyButtons = panel.locator('button:has(.lucide-copy)')
  let answers = 0
  const ask = async () => {
    await page.keyboard.insertText('Which seats do we have for the concert?')
    await page.keyboard.press('Enter')
    // The first question waits for button 0, the next for button 1, so the button of an earlier
    // answer cannot end the wait. It need only be in the document, not visible.
    await copyButtons.nth(answers++).waitFor({ state: 'attached' })
  }
  /** Milliseconds from the model's call for the search until it has the result. */
  const search = async () => {
    let called = 0
    let took = Number.NaN
    // The first call of a question gets the tool call, later ones the paragraph. The clock stops
    // at a call whose prompt contains [m1], the mark of a found mail.
    model.chat = ({ user }) => {
      if (called === 0) {
        called = performance.now()
        return events([SEARCH])
      }
      if (user.includes('[m1]')) took = performance.now() - called
      return PARAGRAPH
    }
    await ask()
    // The model answers even if the search gave nothing, so only the missing time tells of it.
    if (Number.isNaN(took)) throw new Error('The search found nothing.')
    return took
  }

  await page.keyboard.press('ControlOrMeta+j')
  await panel.locator('textarea').focus()
  await compare({ what: 'The assistant searches all mail', unit: 'ms', bar: 1000, program: search })
  await compare({
    what: 'Longest task while the assistant searches',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    program: () => longestTask(page, search)
  })
  await compare({
    what: 'Longest task while the assistant’s answer streams',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    program() {
      // Takes the place of the function that the last search left behind. Sixty paragraphs with 25
      // ms after each stream for about 1.5 seconds.
      model.chat = () => events(paragraphs(60))
      return longestTask(page, ask)
    }
  })
}

async function* paragraphs(count: number): AsyncGenerator<string> {
  for (let written = 0; written < count; written++) {
    yield PARAGRAPH
    await pause(25)
  }
}
