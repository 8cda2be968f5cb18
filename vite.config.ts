import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import manifest from './package.json' with { type: 'json' }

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
    // The directory of schools, in kilobytes; it is loaded with the one screen that searches it.
    chunkSizeWarningLimit: 2000
  }
})
