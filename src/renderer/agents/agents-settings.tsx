/*
 * Draws the settings tab for agent access, from the switch down to the recent activity. It reads
 * the shared state from useAgents and loads it if nothing has arrived yet. A click goes through
 * run to an action in agent-state, whose answer replaces the shared state and so redraws the tab.
 * The rows for server and token appear only while access is enabled.
 */
import { type ReactNode, useEffect } from 'react'
import type { AgentState } from '../../bridge/agents.ts'
import { maskedAgentToken } from '../../shared/agents.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { SettingsCard, SettingsRow, SettingsSection, SettingsStatus } from '../kit/settings-widgets.tsx'
import { pillTinted, rowSeparator } from '../kit/styles.ts'
import { Switch } from '../kit/switch.tsx'
import { useApp } from '../state/app.ts'
import { useRequest } from '../state/use-request.ts'
import { ActivitySection, ClientsSection } from './agent-history.tsx'
import {
  bridgeAgents,
  changeAgentPort,
  DEMO_AGENTS_MESSAGE,
  loadAgentState,
  offState,
  RESTART_AGENTS_MESSAGE,
  resetAgentToken,
  setAgentsEnabled,
  useAgents
} from './agent-state.ts'
import { ConnectSection } from './connect-section.tsx'

/**
 * Stands in for the state while it is still null, so the sections below need no case of their own
 * for loading.
 */
const OFF = offState()

/**
 * What both rows get from the tab. They share its busy and run, so a request from one row disables
 * the button of the other and the switch as well.
 */
interface RowProps {
  readonly state: AgentState
  readonly busy: boolean
  readonly run: (action: () => Promise<void>) => void
}

export function AgentsSettingsTab() {
  const access = useAgents(({ access }) => access)
  const demo = useApp(({ platform }) => platform === 'web-demo')
  // The error is left out here because the actions catch their own failures and show them as
  // toasts.
  const { busy, run } = useRequest()
  const isKnown = access !== null
  useEffect(() => {
    // An event may have filled the state before the tab opened, and then nothing is asked. After a
    // failed load isKnown stays false, so the effect doesn't repeat until the tab is mounted
    // again.
    if (!isKnown) void loadAgentState()
  }, [isKnown])

  const state = access ?? OFF
  // Each section has its own condition. The setup needs a running server and a token, while past
  // activity stays in view after access is turned off.
  const { enabled, status, url, tokenHint, clients, activity } = state
  return (
    <>
      <SettingsSection
        title="Agent Access"
        description="Let AI agents on this computer, such as Claude Code, Codex or Cursor, search and read your mail and schedules through MCP. They can’t send, move or delete anything."
        note={demo ? DEMO_AGENTS_MESSAGE : !bridgeAgents() && RESTART_AGENTS_MESSAGE}
      >
        <SettingsCard>
          <SettingsRow
            title="Allow AI agents"
            description="Only agents set up with your token can connect, and only while Pelliwick is open. Spam and Trash stay hidden from them."
            control={(names) => (
              <Switch
                {...names}
                checked={enabled}
                disabled={demo || busy}
                onChange={({ target: { checked } }) => void run(() => setAgentsEnabled(checked))}
              />
            )}
          />
          {enabled && (
            <>
              <Row>
                <ServerStatus state={state} busy={busy} run={run} />
              </Row>
              <Row>
                <TokenRow state={state} busy={busy} run={run} />
              </Row>
            </>
          )}
        </SettingsCard>
      </SettingsSection>
      {enabled && status.phase === 'running' && tokenHint !== '' && <ConnectSection url={url} tokenHint={tokenHint} />}
      {clients.length > 0 && <ClientsSection clients={clients} />}
      {(enabled || activity.length > 0) && <ActivitySection activity={activity} />}
    </>
  )
}

function Row({ children }: { readonly children: ReactNode }) {
  return <div className={`flex min-h-13 items-center gap-4 py-2.5 ${rowSeparator}`}>{children}</div>
}

function ServerStatus({ state: { status, url }, busy, run }: RowProps) {
  if (status.phase === 'running') {
    return (
      <SettingsStatus
        title="Agents can connect"
        detail={<span className="block select-text truncate font-mono">{url}</span>}
      />
    )
  }
  // Every phase but running and error counts as starting, even off, which can't be meant as such
  // here because the row is shown only while access is enabled.
  if (status.phase !== 'error') return <SettingsStatus title="Starting…" />
  // A port in use is mended by moving to another one. Any other error asks to enable access again,
  // although it is already enabled, which serves as the retry.
  const mend = status.portInUse ? changeAgentPort : () => setAgentsEnabled(true)
  return (
    <SettingsStatus
      title="Agents can’t connect"
      detail={
        <span role="alert" className="text-danger">
          {status.message}
        </span>
      }
      action={
        <button type="button" disabled={busy} className={pillTinted} onClick={() => void run(mend)}>
          {status.portInUse ? 'Use another port' : 'Try again'}
        </button>
      }
    />
  )
}

/**
 * The first token is made at once, as there is no older one to lose. Replacing one asks for
 * confirmation, and run is called only after a yes, so the controls don't count as busy while the
 * question is open.
 */
function TokenRow({ state: { tokenHint }, busy, run }: RowProps) {
  const hasToken = tokenHint !== ''
  const renew = async () => {
    const effect = 'Agents set up with the current one can’t connect until you copy the setup into them again.'
    if (!hasToken || (await confirmAction('Make a new token?', 'OK', effect))) run(resetAgentToken)
  }
  return (
    <SettingsStatus
      title="Token"
      detail={
        hasToken ? (
          <>
            <span className="font-mono">{maskedAgentToken(tokenHint)}</span> · Kept encrypted on this computer
          </>
        ) : (
          'None yet. Agents need one to connect.'
        )
      }
      action={
        <button type="button" disabled={busy} className={pillTinted} onClick={() => void renew()}>
          {hasToken ? 'New token' : 'Make a token'}
        </button>
      }
    />
  )
}
