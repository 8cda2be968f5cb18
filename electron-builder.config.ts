import type { Configuration } from 'electron-builder'
import { APP_USER_MODEL_ID } from './src/main/shell/identity.ts'
import { DEFAULT_UPDATE_URL } from './src/main/updates/update-feed.ts'
import { APP_NAME, APP_WEBSITE } from './src/shared/product.ts'

/** How `npm run package` makes the installers of the system it runs on; signing takes its keys from the environment. */
const configuration: Configuration = {
  appId: APP_USER_MODEL_ID,
  directories: { output: 'release' },
  // The build has everything inside, so no packages go along, and none needs building for Electron.
  npmRebuild: false,
  files: ['dist/**', '!**/*.map', '!dist/.built', '!dist/*/licenses.md', '!node_modules'],
  extraResources: [
    { from: 'build/icon.png', to: 'app-icon.png' },
    { from: 'data/schools.LICENSE.txt', to: 'licenses/schools.txt' },
    { from: 'dist/renderer/licenses.md', to: 'licenses/page.md' },
    { from: 'dist/main/licenses.md', to: 'licenses/main-process.md' },
    { from: 'dist/parser/licenses.md', to: 'licenses/mail-parser.md' }
  ],
  extraMetadata: {
    homepage: APP_WEBSITE,
    author: { name: APP_NAME, email: 'hello@pelliwick.example' },
    // Linux finds the window's and the notices' icon by it.
    desktopName: 'pelliwick.desktop'
  },
  publish: { provider: 'generic', url: DEFAULT_UPDATE_URL },
  // Otherwise any program could start this one as a plain Node or with changed code, and read the secrets that the system keeps for it.
  electronFuses: {
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    onlyLoadAppFromAsar: true,
    enableEmbeddedAsarIntegrityValidation: true,
    // Setting them breaks the signature that Electron comes with, and an Apple-silicon Mac starts nothing unsigned.
    resetAdHocDarwinSignature: true
  },
  mac: {
    category: 'public.app-category.productivity',
    // Files saved from mail then get the system's checks for what came from the internet.
    extendInfo: { LSFileQuarantineEnabled: true },
    // Updates come as the zip.
    target: [
      { target: 'dmg', arch: ['x64', 'arm64'] },
      { target: 'zip', arch: ['x64', 'arm64'] }
    ]
  },
  win: { target: ['nsis', 'portable'] },
  linux: {
    icon: 'icons',
    category: 'Network;Email',
    executableName: 'pelliwick',
    target: ['AppImage', 'deb']
  },
  // Its default starts without the sandbox, which hostile mail would like.
  appImage: { executableArgs: [] }
}

export default configuration
