import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './host/chromium.ts'

const executablePath = findChromium()
const servers = './e2e/servers/global-setup.ts'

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
          globalSetup: servers
        }
      },
      {
        extends: './vite.config.ts',
        root: '.',
        // A bundle of an earlier run may lack a package that is now imported, and loading it midway ends the run.
        optimizeDeps: { force: true },
        test: {
          name: 'page',
          include: process.env.BENCH ? ['bench/**/*.page.test.ts'] : ['src/renderer/**/*.page.test.{ts,tsx}'],
          globalSetup: servers,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1440, height: 900 },
            provider: playwright({ ...(executablePath && { launchOptions: { executablePath } }) }),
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
          testTimeout: 60_000,
          hookTimeout: 60_000
        }
      }
    ]
  }
})
