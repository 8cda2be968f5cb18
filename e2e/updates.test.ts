import { createHash } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { UpdateState } from '../src/bridge/system.ts'
import { type Launched, launch, waitFor } from './desktop.ts'

// A newer version from a real feed, by the real updater, into the place of the running one. An installed Electron
// doesn't take another resources folder, so this runs on the host alone.

/** The new version: a program that only says that it was started. */
const NEXT_VERSION = '#!/bin/sh\necho started >"$(dirname "$0")/started"\n'

let folder: string
let feed: Server
let program: Launched
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-update-'))
})
afterEach(async () => {
  await program.close()
  feed.close()
  rmSync(folder, { recursive: true, force: true })
})

async function startFeed(contents: string, announced = contents) {
  const sha512 = createHash('sha512').update(announced).digest('base64')
  const files: Readonly<Record<string, string>> = {
    '/latest-linux.yml': `version: 9.0.0
files:
  - url: Pelliwick-9.0.0.AppImage
    sha512: ${sha512}
    size: ${announced.length}
path: Pelliwick-9.0.0.AppImage
sha512: ${sha512}
releaseDate: '2026-01-02T03:04:05.000Z'
`,
    '/Pelliwick-9.0.0.AppImage': contents
  }
  feed = createServer((request, response) => {
    const file = files[URL.parse(request.url ?? '', 'http://feed')?.pathname ?? '']
    response.writeHead(file === undefined ? 404 : 200).end(file)
  })
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(feed.address() as AddressInfo).port}/`
}

/** Starts the program as if it had been installed as an AppImage. */
async function launchInstalled(address: string) {
  const appImage = join(folder, 'Pelliwick.AppImage')
  const resources = join(folder, 'resources')
  mkdirSync(resources)
  writeFileSync(join(resources, 'app-update.yml'), 'updaterCacheDirName: pelliwick-updater\n')
  writeFileSync(appImage, 'the old version')
  chmodSync(appImage, 0o755)
  program = await launch({
    env: {
      PELLIWICK_TEST_RESOURCES: resources,
      PELLIWICK_UPDATE_URL: address,
      APPIMAGE: appImage,
      XDG_CACHE_HOME: join(folder, 'cache')
    }
  })
  return appImage
}

const state = () => program.page.evaluate(() => pelliwick?.system.updates.getState() as Promise<UpdateState>)
const phase = async () => (await state()).status.phase
const check = () => program.page.evaluate(() => pelliwick?.system.updates.check())

test.runIf(process.platform === 'linux' && !process.env.ELECTRON)(
  'a newer version is found, downloaded, checked, offered, and started in place of the old one',
  async () => {
    const appImage = await launchInstalled(await startFeed(NEXT_VERSION))
    await check()
    await waitFor('the download', async () => (await phase()) === 'downloaded')
    expect((await state()).status).toEqual({
      phase: 'downloaded',
      version: '9.0.0',
      releaseDate: '2026-01-02T03:04:05.000Z'
    })

    // The window may be gone before it hears the answer.
    await program.page.evaluate(() => pelliwick?.system.updates.install()).catch(() => {})
    await program.desktop.ended()
    expect(readFileSync(appImage, 'utf8')).toBe(NEXT_VERSION)
    await waitFor('the new version', () => existsSync(join(folder, 'started')))
  }
)

test.runIf(process.platform === 'linux' && !process.env.ELECTRON)(
  'a download that is not what the feed announced is thrown away',
  async () => {
    await launchInstalled(await startFeed('#!/bin/sh\nexit 1\n', NEXT_VERSION))
    await check()
    await waitFor('the failure', async () => (await phase()) === 'error')
    expect((await state()).status).toEqual({
      phase: 'error',
      version: '9.0.0',
      message: 'The downloaded update did not pass integrity verification.'
    })
    await expect(program.page.evaluate(() => pelliwick?.system.updates.install())).rejects.toThrow(
      'Download the update before restarting to install it.'
    )
  }
)
