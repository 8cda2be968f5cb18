import { Minus, Square, X } from 'lucide-react'
import { TOP_BAR_HEIGHT, TRAFFIC_LIGHTS } from '../../shared/window-chrome.ts'
import { useApp } from '../state/app.ts'
import { currentOs } from '../state/platform.ts'

const DOTS = ['#ff5f57', '#febc2e', '#28c840']

/** The window's own controls, imitated where the page runs without a window of ours. */
export function DemoWindowButtons() {
  const demo = useApp(({ platform }) => platform === 'web-demo')
  if (!demo) return null
  return currentOs() === 'mac' ? <DemoTrafficLights /> : <DemoControls />
}

function DemoTrafficLights() {
  const { x, y, buttonWidth, buttonHeight, spacing } = TRAFFIC_LIGHTS
  return (
    <div aria-hidden className="pointer-events-none fixed z-30" style={{ left: x, top: y }}>
      {DOTS.map((color, index) => (
        <span
          key={color}
          className="absolute grid place-items-center"
          style={{ left: index * spacing, width: buttonWidth, height: buttonHeight }}
        >
          <span className="size-3 rounded-full" style={{ background: color }} />
        </span>
      ))}
    </div>
  )
}

function DemoControls() {
  return (
    <div
      aria-hidden
      className="pointer-events-none fixed top-0 right-0 z-30 grid w-(--window-controls) grid-cols-3 place-items-center text-muted"
      style={{ height: TOP_BAR_HEIGHT }}
    >
      <Minus size={16} />
      <Square size={13} />
      <X size={17} />
    </div>
  )
}
