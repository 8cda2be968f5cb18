import { availableParallelism, loadavg } from 'node:os'

interface Comparison {
  readonly what: string
  readonly unit: 'ms' | 's'
  /** What the program may take at most. */
  readonly bar?: number
  /** The same as a multiple of what the libraries take. */
  readonly timesLibraries?: number
  readonly rounds?: number
  readonly program: (round: number) => Promise<number>
  /** The same work by the libraries underneath alone. */
  readonly libraries?: ((round: number) => Promise<number>) | undefined
}

type Line = readonly [what: string, program: string, libraries: string, bar: string, verdict: string]

const lines: Line[] = [['', 'program', 'libraries', 'bar', '']]

/** Measures both in turn, since other programs may keep the machine busy, and notes the middle of each. */
export function compare(comparison: Comparison): Promise<void> {
  return attempt(comparison.what, () => measure(comparison))
}

/** What fails is noted, and the bench goes on with the rest. */
export async function attempt<Result>(what: string, work: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await work()
  } catch (error) {
    console.error(error)
    note([what, '', '', '', 'FAILED'])
    process.exitCode = 1
    return undefined
  }
}

async function measure({ what, unit, bar, timesLibraries, rounds = 5, program, libraries }: Comparison): Promise<void> {
  const measured: number[] = []
  const alone: number[] = []
  for (let round = 0; round < rounds; round++) {
    if (libraries) alone.push(await libraries(round))
    measured.push(await program(round))
  }
  const limit = timesLibraries === undefined ? bar : timesLibraries * median(alone)
  const verdict = limit === undefined ? '' : median(measured) <= limit ? 'met' : 'MISSED'
  const show = (value: number | undefined) =>
    value === undefined ? '' : `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`
  note([what, show(median(measured)), libraries ? show(median(alone)) : '', show(limit), verdict])
}

/** Puts something into the table that nothing is compared with. */
export function noteFact(what: string, fact: string): void {
  note([what, fact, '', '', ''])
}

export function noteHeading(heading: string): void {
  noteFact(`— ${heading}`, '')
}

function note(line: Line): void {
  lines.push(line)
  console.log(`${(performance.now() / 1000).toFixed(0).padStart(5)} s  ${line.join('  ')}`)
}

export function printTable(): void {
  const widths = [0, 1, 2, 3, 4].map((column) => Math.max(...lines.map((line) => line[column]?.length ?? 0)))
  const padded = (text: string, column: number) =>
    column === 0 ? text.padEnd(widths[column] ?? 0) : text.padStart(widths[column] ?? 0)
  console.log(`\n${lines.map((line) => line.map(padded).join('  ')).join('\n')}`)
  const [load = 0] = loadavg()
  const cores = availableParallelism()
  // Longest tasks are counted in the page's own work, but the rest goes by the clock.
  if (load > cores)
    console.log(`\nThe machine is busy (load ${load.toFixed(0)} on ${cores} cores): alone it is quicker.`)
}

const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN
