/**
 * Gives the page calls into the main process and a list of what was pushed, bytes as their length.
 */
const { contextBridge, ipcRenderer } = require('electron')

const heard = []
ipcRenderer.on('probe:event', (_event, payload) => heard.push(payload.length ?? payload))

contextBridge.exposeInMainWorld('probe', {
  echo: (value) => ipcRenderer.invoke('probe:echo', value),
  invoke: (channel) => ipcRenderer.invoke(channel),
  heard: () => heard
})
