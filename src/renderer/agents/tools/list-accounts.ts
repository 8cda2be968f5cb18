/*
 * Tells an agent the mailboxes that the app state holds at that moment, leaving out the name of an
 * account without a label.
 */
import type { AgentToolAnswer } from '../../../bridge/agents.ts'
import { useApp } from '../../state/app.ts'

export function listAccounts(): AgentToolAnswer {
  const mailboxes = useApp.getState().accounts.map(({ email, displayName, label, provider }) => ({
    address: email,
    senderName: displayName,
    ...(label && { name: label }),
    provider
  }))
  return { ok: true, label: 'Listed your mailboxes', result: { mailboxes } }
}
