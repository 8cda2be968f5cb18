// Runs before the npm commands that are no more than a tool's own, so that they work on a fresh clone, too.
import { installPackages } from './prepare.mjs'

await installPackages()
