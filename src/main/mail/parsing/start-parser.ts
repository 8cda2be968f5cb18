import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Worker, type WorkerOptions } from 'node:worker_threads'

/** A message that needs more ends its thread, not the program. */
const MAX_HEAP_MEGABYTES = 1024

/** Room for what is dropped again right after each message: with less, the thread spends a quarter of its time clearing up. */
const YOUNG_MEGABYTES = 64

const OPTIONS: WorkerOptions = {
  execArgv: [],
  resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MEGABYTES, maxYoungGenerationSizeMb: YOUNG_MEGABYTES }
}

/** Starts a thread with `parser.ts`: as it is where the sources run unbuilt, else as the build has made it. */
export function startParser(): Worker {
  if (import.meta.filename.endsWith('.ts')) return new Worker(join(import.meta.dirname, 'parser.ts'), OPTIONS)
  // Installed, the file lies in the program's archive, which this thread can read for certain, and checks as it does.
  const code = readFileSync(join(import.meta.dirname, '..', 'parser', 'parser.cjs'), 'utf8')
  return new Worker(`(() => {${code}\n})()`, { ...OPTIONS, eval: true })
}
