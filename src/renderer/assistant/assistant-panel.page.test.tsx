import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../kit/theme.css'
import type { AiAccount } from '../../bridge/ai.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { handleAssistantEvent, sendMessage, stopAssistant } from './ask.ts'
import { AssistantPanel } from './assistant-panel.tsx'
import { useAssistant } from './assistant-store.ts'

provideDemoBridge(createDemoBridge)

test('the view follows an answer until the user scrolls up, and again from their next question', async () => {
  vi.spyOn(getBridge().ai, 'startAssistant').mockResolvedValue()
  useApp.setState({ ai: { signedIn: true, quota: null } as AiAccount })
  const frame = document.body.appendChild(document.createElement('div'))
  frame.className = 'flex h-[500px] w-[700px]'
  const root = createRoot(frame)
  onTestFinished(() => root.unmount())
  root.render(<AssistantPanel />)
  const area = () => page.getByRole('log').element().parentElement as HTMLElement
  const distanceToEnd = () => area().scrollHeight - area().scrollTop - area().clientHeight
  const stream = async (lastWord: string) => {
    const requestId = useAssistant.getState().run?.requestId ?? ''
    handleAssistantEvent({ requestId, type: 'delta', text: `${'\nMore.'.repeat(40)}\n${lastWord}` })
    await expect.element(page.getByText(lastWord)).toBeInTheDocument()
  }

  sendMessage('Well?')
  await stream('First')
  expect(distanceToEnd()).toBeLessThan(1)

  area().scrollTop = 100
  await new Promise(requestAnimationFrame)
  await stream('Second')
  expect(area().scrollTop).toBe(100)

  stopAssistant()
  sendMessage('And?')
  await expect.poll(distanceToEnd).toBeLessThan(1)
  await page.getByRole('textbox').fill('A long\n'.repeat(6))
  await expect.poll(distanceToEnd).toBeLessThan(1)
})
