// Loaded into the main process before the application, on the host and on real Electron alike. It watches what
// the program asks of the system, and does on a test's word what a user or the system would.
const { createCipheriv, createDecipheriv } = require('node:crypto')
const { setFlagsFromString } = require('node:v8')
const { runInNewContext } = require('node:vm')
const { appendFileSync } = require('node:fs')
const electron = require('electron')

const tell = (event) => process.send?.(event)

// Into the same file as bin/xdg-open, which on Linux takes the place of the desktop's own.
const open = async (target) => {
  appendFileSync(process.env.PELLIWICK_TEST_OPENED, `${target}\0`)
  return ''
}
electron.shell.openExternal = async (url) => void (await open(url))
if (process.platform !== 'linux') electron.shell.openPath = open

electron.clipboard.writeText = async (text) => void tell({ type: 'copied', text })

let savePath = null
electron.dialog.showSaveDialog = async (...args) => {
  tell({ type: 'proposed', path: args.at(-1).defaultPath })
  return { canceled: savePath === null, filePath: savePath ?? '' }
}

const notices = []
electron.Notification.isSupported = () => true
electron.Notification.prototype.show = function () {
  notices.push(this)
  tell({ type: 'notice', title: this.title, body: this.body })
}

let contextMenu = null
electron.Menu.prototype.popup = function () {
  contextMenu = this
  tell({ type: 'menu', labels: this.items.map(({ label }) => label) })
}

// The program believes itself installed, with this folder as its resources.
if (process.env.PELLIWICK_TEST_RESOURCES) {
  electron.app.isPackaged = true
  Object.defineProperty(process, 'resourcesPath', { value: process.env.PELLIWICK_TEST_RESOURCES })
}

// A test machine has no keyring. This key protects nothing but test passwords.
const key = Buffer.alloc(32, 7)
Object.assign(electron.safeStorage, {
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => 'gnome_libsecret',
  encryptString(text) {
    const cipher = createCipheriv('aes-256-ctr', key, key.subarray(16))
    return Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  },
  decryptString(bytes) {
    const decipher = createDecipheriv('aes-256-ctr', key, key.subarray(16))
    return Buffer.concat([decipher.update(bytes), decipher.final()]).toString('utf8')
  }
})

// What the page asks about mail and what it is told, written down at once so that no kill can lose it.
const journal = process.env.PELLIWICK_TEST_JOURNAL
if (journal) {
  const { handle } = electron.ipcMain
  const withoutBodies = (name, value) => (name === 'html' || name === 'text' ? undefined : value)
  const write = (entry) => appendFileSync(journal, `${JSON.stringify({ ...entry, at: Date.now() }, withoutBodies)}\n`)
  let requests = 0
  electron.ipcMain.handle = (channel, handler) => {
    const watched = async (event, ...args) => {
      const id = `${process.pid}.${++requests}`
      write({ id, channel, args })
      try {
        const result = await handler(event, ...args)
        write({ id, result })
        return result
      } catch (error) {
        write({ id, error: error.message })
        throw error
      }
    }
    return handle.call(electron.ipcMain, channel, channel.startsWith('mail:') ? watched : handler)
  }
}

const commands = {
  memory: () => {
    setFlagsFromString('--expose-gc')
    runInNewContext('gc')()
    const { heapUsed, external } = process.memoryUsage()
    return heapUsed + external
  },
  resume: () => electron.powerMonitor.emit('resume'),
  quit: () => electron.app.quit(),
  'close-window': () => electron.BrowserWindow.getAllWindows()[0].close(),
  'window-shown': () => electron.BrowserWindow.getAllWindows()[0].isVisible(),
  'second-instance': () => electron.app.emit('second-instance', {}, [], '', null),
  'use-proxy': () => {
    const { request } = electron.net
    electron.net.request = (options) => {
      tell({ type: 'proxied', url: options.url })
      return request(options)
    }
    electron.session.defaultSession.resolveProxy = async () => 'PROXY 127.0.0.1:3128; DIRECT'
  },
  'click-menu': ({ item }) => {
    const found =
      electron.Menu.getApplicationMenu()?.getMenuItemById(item) ??
      contextMenu?.items.find(({ label }) => label === item)
    if (!found) throw new Error(`No menu has '${item}'.`)
    found.click()
  },
  'click-notice': ({ index }) => notices[index].emit('click'),
  'save-to': ({ path }) => {
    savePath = path
  },
  'right-click': ({ facts }) => {
    const [{ webContents }] = electron.BrowserWindow.getAllWindows()
    contextMenu = null
    webContents.emit('context-menu', {}, facts)
    return contextMenu?.items.map(({ label, role, type }) => label || role || type) ?? []
  }
}

process.on('message', ({ id, type, ...details }) => {
  try {
    tell({ type: 'done', id, result: commands[type](details) })
  } catch (error) {
    tell({ type: 'done', id, error: error.message })
  }
})
