/*
 * Lets the user pick an agent client and copy the setup text for it. The chosen kind is the only
 * local state, and the hint, the setup shown and the setup copied all follow from it. The setup on
 * show is built from a masked token made of tokenHint, as the props don't hold the token itself.
 * The button therefore passes only the kind to copyAgentSetup, not the text on the screen.
 */
import { Copy } from 'lucide-react'
import { useState } from 'react'
import type { AgentState } from '../../bridge/agents.ts'
import { AGENT_CLIENT_KINDS, type AgentClientKind, agentConnection, maskedAgentToken } from '../../shared/agents.ts'
import { Segmented } from '../kit/segmented.tsx'
import { SettingsCard, SettingsSection } from '../kit/settings-widgets.tsx'
import { FOCUS_RING, pillPrimary } from '../kit/styles.ts'
import { AGENT_CLIENTS } from './agent-clients.ts'
import { copyAgentSetup } from './agent-state.ts'

/**
 * Built once when the module loads, in the order of AGENT_CLIENT_KINDS. A kind without an entry in
 * AGENT_CLIENTS would throw here, on import, before anything is shown.
 */
const CHOICES = AGENT_CLIENT_KINDS.map((value) => ({ value, label: AGENT_CLIENTS[value].name }))

export function ConnectSection({ url, tokenHint }: Pick<AgentState, 'url' | 'tokenHint'>) {
  const [kind, setKind] = useState<AgentClientKind>('claude-code')
  const { name, hint } = AGENT_CLIENTS[kind]
  return (
    <SettingsSection
      title="Connect an Agent"
      description="Copy the setup into your agent. It holds your token, so keep it to yourself: whoever has the token can read your mail while Pelliwick is open."
    >
      <SettingsCard className="flex flex-col gap-3 py-4">
        <p aria-hidden className="font-medium">
          Agent
        </p>
        <Segmented label="Agent" value={kind} options={CHOICES} onChange={setKind} />
        <p className="select-text text-muted text-sm">{hint}</p>
        <section
          aria-label={`Setup for ${name}`}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls sideways, and the keyboard has to get there.
          tabIndex={0}
          className={`select-text overflow-x-auto whitespace-pre rounded-xl bg-surface px-3.5 py-3 font-mono text-xs leading-relaxed ${FOCUS_RING}`}
        >
          {agentConnection(kind, url, maskedAgentToken(tokenHint))}
        </section>
        <button type="button" className={`${pillPrimary} self-end`} onClick={() => void copyAgentSetup(kind)}>
          <Copy aria-hidden size={15} />
          Copy setup
        </button>
      </SettingsCard>
    </SettingsSection>
  )
}
