import { builtinModules } from 'node:module'
import { resolve } from 'node:path'
import { build, type InlineConfig } from 'vite'
import manifest from '../package.json' with { type: 'json' }

// Builds the programs of the application into dist/: the page, the main process, the script that stands between
// them, and what the threads run that parse mail.

const root = resolve(import.meta.dirname, '..')

/** Who this build is to the providers, and where its AI service is. Without them, users bring a client and a key of their own. */
function fromEnvironment(name: string): string {
  return JSON.stringify(process.env[name] ?? '')
}

/** CommonJS with everything inside but the platform: one file, unless what it loads late is to lie beside it. */
function nodeProgram(name: string, entry: string, { codeSplitting = false } = {}): InlineConfig {
  return {
    configFile: false,
    root,
    logLevel: 'warn',
    define: {
      __APP_VERSION__: JSON.stringify(manifest.version),
      __SERVICE_URL__: fromEnvironment('PELLIWICK_SERVICE_URL'),
      __GOOGLE_CLIENT_ID__: fromEnvironment('PELLIWICK_GOOGLE_CLIENT_ID'),
      __GOOGLE_CLIENT_SECRET__: fromEnvironment('PELLIWICK_GOOGLE_CLIENT_SECRET'),
      __MICROSOFT_CLIENT_ID__: fromEnvironment('PELLIWICK_MICROSOFT_CLIENT_ID')
    },
    ssr: { noExternal: true, external: ['electron'] },
    build: {
      ssr: entry,
      outDir: `dist/${name}`,
      emptyOutDir: true,
      target: 'node24',
      minify: false,
      sourcemap: true,
      license: { fileName: 'licenses.md' },
      rolldownOptions: {
        external: ['electron', ...builtinModules, /^node:/],
        output: { format: 'cjs', entryFileNames: `${name}.cjs`, chunkFileNames: '[name].cjs', codeSplitting }
      }
    }
  }
}

await Promise.all([
  build({ configFile: `${root}/vite.config.ts`, logLevel: 'warn' }),
  build(nodeProgram('main', 'src/main/main.ts', { codeSplitting: true })),
  build(nodeProgram('parser', 'src/main/mail/parsing/parser.ts')),
  build(nodeProgram('bridge', 'src/bridge/expose.ts'))
])
