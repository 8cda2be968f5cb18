import { contextBridge, ipcRenderer } from 'electron'
import { createBridge, type Transport } from './bridge.ts'

// Runs before the page, in a world of its own; the page sees only the object exposed here.

const transport: Transport = {
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  on(channel, listener) {
    const handler = (_event: unknown, payload: unknown) => listener(payload as never)
    ipcRenderer.on(channel, handler)
    return () => {
      ipcRenderer.removeListener(channel, handler)
    }
  }
}

contextBridge.exposeInMainWorld('pelliwick', createBridge(transport, process.platform))
