/*
 * Builds the libraries' page with Vite, opens it in Chromium straight from disk and fills its
 * database before handing it over. The browser stays open with the page, so closing it is up to
 * the caller.
 */
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { findChromium } from '../host/chromium.ts'

/** Opens a page that holds nothing but the libraries, and so many rows in its database. */
export async function openLibraries(count: number): Promise<Page> {
  const outDir = resolve(import.meta.dirname, '../node_modules/.cache/bench-libraries')
  // The relative base lets the built page find its scripts beside it, as no server runs.
  await build({
    configFile: false,
    root: resolve(import.meta.dirname, 'libraries'),
    base: './',
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, modulePreload: false, chunkSizeWarningLimit: 2000 }
  })
  const executablePath = findChromium()
  if (!executablePath) throw new Error('No Chromium was found.')
  // Chromium otherwise refuses module scripts from `file:` addresses.
  const browser = await chromium.launch({ executablePath, args: ['--allow-file-access-from-files'] })
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.goto(pathToFileURL(`${outDir}/index.html`).href)
  await page.evaluate((count) => libraries.fill(count), count)
  return page
}
