import type { AssistantMail, AssistantRequestTurn } from '../../bridge/ai.ts'
import { MAX_ASSISTANT_MAILS, MAX_ASSISTANT_TURNS } from '../../shared/ai-limits.ts'
import type { AssistantChat, AttachedChatMail, ChatTurn } from '../store/assistant-chat.ts'

/** The chat as it is sent: without ids, and without what is only there to be shown. */
export function toRequestTurns({ turns }: AssistantChat): readonly AssistantRequestTurn[] {
  return recentTurns(turns.flatMap(toRequestTurn))
}

function toRequestTurn(turn: ChatTurn): readonly AssistantRequestTurn[] {
  switch (turn.role) {
    case 'user':
      return [{ role: 'user', text: turn.text, mails: turn.attachments.map(toRequestMail) }]
    case 'assistant': {
      const { text, toolCall } = turn
      return toolCall || text.trim() !== '' ? [{ role: 'assistant', text, ...(toolCall && { toolCall }) }] : []
    }
    case 'tool':
      return [{ role: 'tool', name: turn.name, result: turn.result }]
  }
}

function toRequestMail({ ref, subject, from, to, date, text, summary }: AttachedChatMail): AssistantMail {
  return { ref, subject, from, to, date, text, ...(summary && { summary }) }
}

/** A long chat from a recent question on, which takes over the mails of the questions that are left out. */
function recentTurns(turns: readonly AssistantRequestTurn[]): readonly AssistantRequestTurn[] {
  const earliest = turns.length - MAX_ASSISTANT_TURNS
  if (earliest <= 0) return turns
  const inReach = turns.findIndex(({ role }, index) => index >= earliest && role === 'user')
  const start = inReach === -1 ? turns.findLastIndex(({ role }) => role === 'user') : inReach
  const question = turns[start]
  if (question?.role !== 'user') return turns.slice(earliest)
  const attached = turns.slice(0, start + 1).flatMap((turn) => (turn.role === 'user' ? turn.mails : []))
  const mails = [...new Map(attached.map((mail) => [mail.ref, mail])).values()].slice(-MAX_ASSISTANT_MAILS)
  return [{ ...question, mails }, ...turns.slice(start + 1)]
}
