import type { App, Session } from 'electron'

const WEB = { urls: ['http://*/*', 'https://*/*'] }

/** Keeps the pictures in mail from telling their servers who reads it. */
export function keepRequestsAnonymous(app: App, { webRequest }: Session): void {
  // Unasked, the platform presents the user's first certificate, with their name and address in it.
  app.on('select-client-certificate', (event, _contents, _url, _certificates, choose) => {
    event.preventDefault()
    choose()
  })
  // A tracker's cookie would tie the mails of different senders together.
  webRequest.onBeforeSendHeaders(WEB, ({ requestHeaders }, proceed) =>
    proceed({ requestHeaders: without('cookie', requestHeaders) })
  )
  webRequest.onHeadersReceived(WEB, ({ responseHeaders }, proceed) =>
    proceed(responseHeaders ? { responseHeaders: without('set-cookie', responseHeaders) } : {})
  )
}

function without<Value>(header: string, headers: Readonly<Record<string, Value>>): Record<string, Value> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== header))
}
