import type { Bridge } from '../../bridge/bridge.ts'
import { offState } from '../agents/agent-state.ts'

/** A page in a plain browser can open no server: access is off, and whatever would need one is refused. */
export function createUnavailableAgents(message: string): Bridge['agents'] {
  const refuse = async (): Promise<never> => {
    throw new Error(message)
  }
  return {
    getState: async () => offState(),
    setEnabled: async (enabled) => (enabled ? refuse() : offState()),
    resetToken: refuse,
    changePort: refuse,
    copyConnection: refuse,
    onStateChange: () => () => {},
    onToolRequest: () => () => {},
    serve: async () => {},
    answer: async () => {}
  }
}
