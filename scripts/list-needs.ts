import { createVitest, parseCLI } from 'vitest/node'
import { needsOf } from '../e2e/needs.ts'

// Prints what the tests need that Vitest would run with these arguments.

const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
const vitest = await createVitest('test', { ...options, watch: false })
const files = (await vitest.globTestSpecifications(filter)).map(({ moduleId }) => moduleId)
await vitest.close()
console.log(JSON.stringify([...needsOf(files)]))
