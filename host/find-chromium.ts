import { findChromium } from './chromium.ts'

// Tells the start script whether there is a window to be had.
process.exitCode = findChromium() ? 0 : 1
