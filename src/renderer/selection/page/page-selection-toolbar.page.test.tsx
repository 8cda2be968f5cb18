/*
 * Mounts the toolbar beside a real iframe and two fields, then checks that Tab still moves between
 * the fields while text in the iframe is selected.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { registerSelectionDocument } from '../../state/selection-documents.ts'
import { PageSelectionToolbar } from './page-selection-toolbar.tsx'

test('whoever begins to write while a mail’s text is selected gets to the next field by Tab', async () => {
  document.body.innerHTML = '<iframe srcdoc="Some words."></iframe><input id="to"><input id="subject"><div></div>'
  const frame = document.querySelector('iframe') as HTMLIFrameElement
  // The frame loads its `srcdoc` asynchronously. A document taken before that would be the blank
  // one that gets replaced.
  await expect.poll(() => frame.contentDocument?.body.textContent).toBe('Some words.')
  const mail = frame.contentDocument as Document
  const root = createRoot(document.body.lastElementChild as Element)
  flushSync(() => root.render(<PageSelectionToolbar />))
  const stop = registerSelectionDocument(mail)
  const explain = page.getByRole('button', { name: 'Explain' })
  try {
    mail.getSelection()?.selectAllChildren(mail.body)
    await expect.element(explain).toBeVisible()
    // Focus in a field has to drop the selection. If it were kept, Tab would be taken and lead to
    // the toolbar's first button, not to `subject`.
    document.getElementById('to')?.focus()
    await userEvent.keyboard('{Tab}')
    expect(document.activeElement?.id).toBe('subject')
    await expect.element(explain).not.toBeInTheDocument()
  } finally {
    stop()
    root.unmount()
    document.body.replaceChildren()
  }
})
