/*
 * Checks that keyboard focus returns to the agent switch after a request has disabled it. The
 * stubbed bridge answers the load at once but holds back setEnabled, so the test can look at the
 * switch both during the wait and after it.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AgentState } from '../../bridge/agents.ts'
import { useApp } from '../state/app.ts'
import { offState } from './agent-state.ts'
import { AgentsSettingsTab } from './agents-settings.tsx'

test('the switch has the keyboard again when a slow start is over', async () => {
  const started = Promise.withResolvers<AgentState>()
  vi.stubGlobal('pelliwick', { agents: { getState: async () => offState(), setEnabled: () => started.promise } })
  useApp.setState({ platform: 'desktop-app' })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(<AgentsSettingsTab />)
  const control = page.getByRole('checkbox', { name: 'Allow AI agents' })
  await expect.element(control).toBeEnabled()

  // Tab reaches the switch and the space flips it. Being disabled then costs it the focus.
  await userEvent.keyboard('{Tab} ')
  await expect.element(control).toBeDisabled()
  await expect.element(control).not.toHaveFocus()
  started.resolve({ ...offState(), enabled: true })
  await expect.element(control).toHaveFocus()
})
