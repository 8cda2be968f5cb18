// Loaded into the main process before the application, on the host and on real Electron alike. It watches what
// the program asks of the system, and does on a test's word what a user or the system would.
const { createCipheriv, createDecipheriv } = require('node:crypto')
const electron = require('electron')

const tell = (event) => process.send?.(event)

electron.shell.openExternal = async (url) => tell({ type: 'opened', target: url })
electron.shell.openPath = async (path) => {
  tell({ type: 'opened', target: path })
  return ''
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

const commands = {
  resume: () => electron.powerMonitor.emit('resume'),
  quit: () => electron.app.quit(),
  'second-instance': () => electron.app.emit('second-instance', {}, [], '', null)
}

process.on('message', ({ type, ...details }) => commands[type]?.(details))
