import type { EditTextRequest, TextAnswer } from '../../bridge/ai.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { wait } from './demo-member.ts'

const DEMO_EDIT_MARKS = { polish: 'Polished', grammar: 'Corrected', shorter: 'Shorter', custom: 'Rewritten' } as const

/** There is no model here: the text comes back as it is, behind a mark that says what was asked for. */
export const DEMO_TEXT_TOOLS: Pick<Bridge['ai'], 'translate' | 'editText' | 'explain'> = {
  translate: ({ text, language }) => marked(language, text),
  editText: (request) => marked(editMark(request), request.text),
  explain: ({ text, language }) => marked(`Explained in ${language}`, text)
}

function editMark(request: EditTextRequest): string {
  const mark = DEMO_EDIT_MARKS[request.action]
  return request.action === 'custom' ? `${mark}: ${request.instruction}` : mark
}

async function marked(mark: string, text: string): Promise<TextAnswer> {
  await wait()
  return { text: `[${mark}] ${text}` }
}
