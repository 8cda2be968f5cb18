// npm test: types, lint, and every test, with all that they need. `npm test -- mail/imap` runs only matching tests.
// With `--electron`, the tests of the whole program start it on real Electron.
import { execFileSync, spawnSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { electronProgram, installPackages, projectNode } from './prepare.mjs'
import { requirePrograms, serverEnvironment } from './programs.mjs'
import { sandboxSwitches } from './sandbox.mjs'
import { root } from './step.mjs'

/**
 * The type check hands each folder to tsc with -p, so each must hold a tsconfig.json of its own.
 */
const WORLDS = ['src/shared', 'src/bridge', 'src/main', 'src/renderer', 'host', '.']
const SLOWEST = 10
const FAILURE_LINES = 4

const filters = process.argv.slice(2).filter((each) => each !== '--electron')

await installPackages()
const node = projectNode()

// This has to come before the first run(), because serverEnvironment() copies process.env for each
// child, and that copy is how the tests learn of Electron and its switches.
if (process.argv.includes('--electron')) {
  const electron = await electronProgram()
  if (!electron) process.exit(1)
  process.env.ELECTRON = electron
  process.env.ELECTRON_SWITCHES = sandboxSwitches().join(' ')
}

/**
 * The answer is the last line of the output, a JSON array, so whatever is printed before it does
 * no harm. A failing script throws here and ends the run.
 */
const listed = execFileSync(node, ['scripts/list-needs.ts', ...filters], { cwd: root, encoding: 'utf8' })
const needs = JSON.parse(listed.trim().split('\n').at(-1))
// 'build' is a need but no program, so it is taken out here and met by a step further down.
await requirePrograms(
  needs.filter((need) => need !== 'build'),
  { fonts: needs.includes('chromium') }
)

const report = join(root, 'node_modules/.cache/test-report.json')
const tools = {
  tsc: 'typescript/bin/tsc',
  biome: '@biomejs/biome/bin/biome',
  vitest: 'vitest/vitest.mjs'
}

/**
 * A name in the tools table is looked up in node_modules, anything else is a path from the root. A
 * child that a signal ended has the status null and counts as failed. The environment is made anew
 * for each run, so a step sees files that an earlier one wrote.
 */
function run(name, tool, args) {
  const program = tools[tool] ? join(root, 'node_modules', tools[tool]) : join(root, tool)
  const started = Date.now()
  const { status } = spawnSync(node, [program, ...args], {
    cwd: root,
    stdio: 'inherit',
    env: serverEnvironment()
  })
  console.log(`${status === 0 ? 'ok' : 'FAILED'}: ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`)
  return status === 0
}

/**
 * Certificates come first: serverEnvironment() names their authority only once its file exists.
 */
const checks = needs.includes('openssl') ? [run('certificates', 'e2e/servers/create-certificates.ts', [])] : []
if (needs.includes('build')) checks.push(run('build', 'scripts/build.ts', []))
if (filters.length === 0) {
  checks.push(...WORLDS.map((world) => run(`types of ${world}`, 'tsc', ['-p', world])))
  checks.push(run('lint', 'biome', ['ci', '--colors=off', '--error-on-warnings', '.']))
}

// Were the old report left, a vitest that dies before writing would have the last run's results
// counted as its own.
rmSync(report, { force: true })
const passes = run('tests', 'vitest', [
  'run',
  '--reporter=default',
  '--reporter=json',
  `--outputFile=${report}`,
  ...filters
])

const results = readResults()
const slowest = results.toSorted((a, b) => (b.duration ?? 0) - (a.duration ?? 0)).slice(0, SLOWEST)
console.log('\nSlowest:')
for (const { duration, fullName } of slowest)
  console.log(`${((duration ?? 0) / 1000).toFixed(2).padStart(7)} s  ${fullName}`)

// Once more at the end, where a log that is cut short still has them.
const failedTests = results.filter(({ status }) => status === 'failed')
if (failedTests.length > 0) console.log('\nFailed:')
for (const { fullName, failureMessages } of failedTests)
  console.log(
    `  ${fullName}\n${failureMessages.join('\n').split('\n', FAILURE_LINES).join('\n').replace(/^/gm, '    ')}`
  )

// A file that breaks before its first test fails the run without a failed test.
const failed = checks.filter((passed) => !passed).length + (passes ? 0 : Math.max(1, failedTests.length))
// The first number counts tests alone, the second adds failed checks. Two failed checks and a test
// run that broke without a failed test give 2 + 1 = 3.
console.log(`\n${results.filter(({ status }) => status === 'passed').length} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)

/**
 * A missing or unreadable report gives an empty list. The failure still counts, since the exit
 * status of vitest is judged apart from the report.
 */
function readResults() {
  try {
    return JSON.parse(readFileSync(report, 'utf8')).testResults.flatMap(({ assertionResults }) => assertionResults)
  } catch {
    return []
  }
}
