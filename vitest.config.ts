import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './host/chromium.ts'

const executablePath = findChromium()
const servers = './e2e/servers/global-setup.ts'

/** Enough for a busy machine; whatever is ready sooner is seen sooner. */
const patience = {
  // The page's tests run beside the others, and each test of the program is several processes.
  maxWorkers: '50%',
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 15_000 } }
}

export default defineConfig({
  test: {
    projects: [
      {
        extends: './vite.config.ts',
        root: '.',
        test: {
          name: 'rules',
          include: ['src/**/*.test.ts', 'host/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: ['**/*.page.test.*'],
          pool: 'forks',
          globalSetup: servers,
          ...patience
        }
      },
      {
        extends: './vite.config.ts',
        root: '.',
        // A bundle of an earlier run may lack a package that is now imported, and loading it midway ends the run.
        optimizeDeps: { force: true },
        test: {
          name: 'page',
          include: ['src/renderer/**/*.page.test.{ts,tsx}'],
          globalSetup: servers,
          setupFiles: 'src/renderer/testing/fresh-profile.ts',
          ...patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1440, height: 900 },
            provider: playwright({
              launchOptions: {
                // Windows and Linux have bars that take room, and mail is laid out beside them.
                ignoreDefaultArgs: ['--hide-scrollbars'],
                ...(executablePath && { executablePath })
              }
            }),
            instances: [{ browser: 'chromium' }]
          }
        }
      },
      {
        test: {
          name: 'program',
          include: ['e2e/**/*.test.ts'],
          pool: 'forks',
          globalSetup: servers,
          ...patience
        }
      }
    ]
  }
})
