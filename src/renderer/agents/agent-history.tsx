/*
 * Draws the two lists at the foot of the agent settings: the agents that connected and what they
 * looked up. Both sections take their rows straight from the agent state, in the order given, and
 * share Entry for the layout and the time at the end of a row. Only the activity list has words
 * for being empty, so the caller decides whether the list of clients is shown.
 */
import { Bot } from 'lucide-react'
import type { ReactNode } from 'react'
import type { AgentState } from '../../bridge/agents.ts'
import { formatListTime } from '../kit/formats.ts'
import { SettingsCard, SettingsSection } from '../kit/settings-widgets.tsx'
import { rowSeparator } from '../kit/styles.ts'
import { useNow } from '../state/clock.ts'

/**
 * The name is also the React key, so a client may stand in the list only once. A version is
 * optional and is cut off together with a long name.
 */
export function ClientsSection({ clients }: Pick<AgentState, 'clients'>) {
  return (
    <SettingsSection title="Connected Agents" note="The agents that connected since Pelliwick started.">
      <SettingsCard>
        <ul>
          {clients.map(({ name, version, at }) => (
            <Entry key={name} at={at}>
              <Bot aria-hidden size={18} strokeWidth={1.8} className="shrink-0 text-muted" />
              <span title={name} className="truncate">
                {name}
                {version && <span className="text-muted"> {version}</span>}
              </span>
            </Entry>
          ))}
        </ul>
      </SettingsCard>
    </SettingsSection>
  )
}

export function ActivitySection({ activity }: Pick<AgentState, 'activity'>) {
  return (
    <SettingsSection
      title="Recent Activity"
      note="What agents looked up since Pelliwick started. Nothing of it is kept once Pelliwick quits."
    >
      <SettingsCard>
        {activity.length === 0 ? (
          <p className="py-3 text-muted">Nothing yet.</p>
        ) : (
          <ul>
            {activity.map(({ label, ok, at }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: entries have no id, and a row keeps no state.
              <Entry key={index} at={at}>
                <span title={label} className={`truncate ${ok ? '' : 'text-danger'}`}>
                  {label}
                </span>
              </Entry>
            ))}
          </ul>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}

/**
 * The time is in milliseconds, and one that Date can't represent makes toISOString throw. The
 * clock may lag behind a new entry: with now at 10:00:00 and the entry at 10:00:05, Math.max
 * formats it against 10:00:05, so it never lies in the future.
 */
function Entry({ at, children }: { readonly at: number; readonly children: ReactNode }) {
  const now = useNow()
  return (
    <li className={`flex h-11 items-center gap-2.5 ${rowSeparator}`}>
      {children}
      <time dateTime={new Date(at).toISOString()} className="ml-auto shrink-0 pl-2 text-muted text-sm">
        {formatListTime(at, Math.max(now, at))}
      </time>
    </li>
  )
}
