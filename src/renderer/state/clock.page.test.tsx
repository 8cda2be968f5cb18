import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useNow } from './clock.ts'

function View() {
  return useNow()
}

test('changing between views doesn’t hold up the clock', () => {
  vi.useFakeTimers()
  const frame = document.createElement('div')
  const root = createRoot(frame)
  onTestFinished(() => {
    root.unmount()
    vi.useRealTimers()
  })
  for (let view = 0; view < 10; view++) {
    flushSync(() => root.render(<View key={view} />))
    flushSync(() => vi.advanceTimersByTime(40_000))
    expect(Date.now() - Number(frame.textContent)).toBeLessThanOrEqual(60_000)
  }
})
