// A program of a few lines that the host's own tests run in place of the application.
const { join } = require('node:path')
const { app, BrowserWindow, ipcMain, protocol, session } = require('electron')

// Electron accepts scheme privileges only before the app is ready, so this call can't move into
// whenReady.
protocol.registerSchemesAsPrivileged([{ scheme: 'probe', privileges: { standard: true, secure: true } }])

ipcMain.handle('probe:echo', (_event, value) => value)
ipcMain.handle('probe:fail', () => {
  throw new TypeError('no such thing')
})
// The large payload stands between two small ones, so a push that overtakes another shows in the
// order the preload records.
ipcMain.handle('probe:push', ({ sender }) => {
  sender.send('probe:event', 1)
  sender.send('probe:event', new Uint8Array(3_000_000))
  sender.send('probe:event', 3)
})

app.whenReady().then(() => {
  session.defaultSession.protocol.handle('probe', ({ url }) => {
    // The address has to match to the letter; anything else leaves false here and gets a 404 with
    // no body.
    const picture = url === 'probe://pictures/Dot-1' && '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>'
    return new Response(picture || null, { status: picture ? 200 : 404, headers: { 'Content-Type': 'image/svg+xml' } })
  })
  const window = new BrowserWindow({
    show: false,
    webPreferences: { preload: join(__dirname, 'preload.cjs'), contextIsolation: true, sandbox: true }
  })
  window.loadURL(require('node:url').pathToFileURL(join(__dirname, 'index.html')).href)
})
app.on('window-all-closed', () => app.quit())
