import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useSavedText } from './use-saved-text.ts'

const saved: string[] = []

function Field() {
  const [stored, setStored] = useState('')
  const { text, change } = useSavedText(stored, async (typed) => {
    saved.push(typed)
    // The next letters come while the disk is busy.
    if (saved.length === 1) await new Promise((resolve) => setTimeout(resolve, 300))
    // The store tells of a change when the next may have been saved already.
    setTimeout(() => setStored(typed), 700)
  })
  return <textarea value={text} onChange={({ target }) => change(target.value)} />
}

test('who types without a pause is saved all the same, and sees no earlier text come back', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(<Field />)
  const field = page.getByRole('textbox')
  await field.click()
  let typed = ''
  for (const key of 'See you at noon') {
    await userEvent.keyboard(key)
    typed += key
    await expect.element(field).toHaveValue(typed)
    await new Promise((resolve) => setTimeout(resolve, 120))
    expect(field.element()).toHaveValue(typed)
  }
  expect(saved.length).toBeGreaterThan(1)
  await expect.poll(() => saved.at(-1)).toBe(typed)
  for (let wait = 0; wait < 20; wait++) {
    expect(field.element()).toHaveValue(typed)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
})
