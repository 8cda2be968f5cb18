import type { PowerMonitor } from 'electron'

/** Networks need a moment after a wake-up. */
const RESUME_SETTLE_MS = 3000

interface ResumeActions {
  readonly dropConnections: () => void
  readonly refresh: () => void
}

/** After the computer wakes up or its screen is unlocked, old connections are dead and mail is due. */
export function watchResume(power: Pick<PowerMonitor, 'on'>, actions: ResumeActions): void {
  let timer: NodeJS.Timeout | undefined
  const settle = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      actions.dropConnections()
      actions.refresh()
    }, RESUME_SETTLE_MS)
  }
  power.on('resume', settle)
  power.on('unlock-screen', settle)
}
