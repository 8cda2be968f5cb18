import { parentPort } from 'node:worker_threads'
import { isUserFacingError } from '../../../shared/user-facing-error.ts'
import { READINGS, type ThreadOrder, type ThreadReport } from './readings.ts'

// The program of a parser thread. It reads one message at a time, so that it is known which one it hangs on.

const report = (what: ThreadReport) => parentPort?.postMessage(what)

async function read({ reading, source, details }: ThreadOrder): Promise<void> {
  const run = READINGS[reading] as (source: Uint8Array, ...details: unknown[]) => Promise<unknown>
  try {
    report({ type: 'read', result: await run(source, ...details) })
  } catch (error) {
    const message = error instanceof Error ? error.message : 'unknown error'
    report({ type: 'failed', message, userFacing: isUserFacingError(error) })
  }
}

let last = Promise.resolve()
parentPort?.on('message', (order: ThreadOrder) => {
  last = last.then(() => read(order))
})
report({ type: 'ready' })
