/*
 * Finds a port by binding to random ones until one succeeds, and waits for a server by connecting
 * until it is let in.
 */
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { connect, createServer } from 'node:net'

/** Systems give out ports above these by themselves, to whoever asks first. */
const FIRST_PORT = 20_000
/**
 * Itself never drawn, as randomInt leaves out its upper bound: 31,999 is the highest.
 */
const LAST_PORT = 32_000

export async function freePort(): Promise<number> {
  const port = randomInt(FIRST_PORT, LAST_PORT)
  const server = createServer()
  try {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
    return port
  } catch {
    // A port that is taken lands here, and another is drawn.
    return freePort()
  } finally {
    server.close()
  }
}

/** Waits until something listens there. */
export async function portAnswers(port: number, timeoutMs = 10_000): Promise<void> {
  const end = Date.now() + timeoutMs
  // The deadline is checked only after a failed try, so even a timeout of 0 tries once.
  while (!(await answers(port))) {
    if (Date.now() > end) throw new Error(`Nothing listens on port ${port}.`)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

function answers(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1')
    socket.on('connect', () => {
      socket.destroy()
      resolve(true)
    })
    socket.on('error', () => resolve(false))
  })
}
