import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import manifest from './package.json' with { type: 'json' }

/** The entry waits for the demo's back end, which would wait for the entry if it imported from the same file. */
const isNotEntry = (id: string) => !/(entry\.tsx|index\.html)$/.test(id)

/** The page: loaded from a file address, so every address in it is relative. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react(), tailwindcss()],
  define: { __APP_VERSION__: JSON.stringify(manifest.version) },
  build: {
    outDir: '../../dist/renderer',
    emptyOutDir: true,
    target: 'chrome140',
    license: { fileName: 'licenses.md' },
    // The content policy forbids inline scripts.
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    // What the first screen needs comes as one file, not as dozens cut by who else imports what.
    rolldownOptions: {
      output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'], test: isNotEntry }] } }
    },
    // The directory of schools, in kilobytes; it is loaded with the one screen that searches it.
    chunkSizeWarningLimit: 2000
  }
})
