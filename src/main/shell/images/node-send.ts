/*
 * Makes an ImageSender out of Node's http and https clients. The promise settles when the head
 * arrives, and the body is left as a stream for the caller to read or discard. A pinned address
 * replaces the name look-up alone, so the Host header and the TLS certificate check still use the
 * name in the URL.
 */
import { get as getHttp } from 'node:http'
import { get as getHttps } from 'node:https'
import type { LookupFunction } from 'node:net'
import { APP_NAME } from '../../../shared/product.ts'
import type { PinnedAddress } from './check-host.ts'
import { IMAGE_ACCEPT, type ImageSender } from './image-sender.ts'

/** Sends with a connection of its own, to exactly the address that was checked. */
export function nodeSend(userAgent = APP_NAME): ImageSender {
  return (target, pinned, signal) =>
    new Promise((resolve, reject) => {
      const get = target.protocol === 'https:' ? getHttps : getHttp
      const request = get(target, {
        // No shared connections: one that is open already may lead to another address.
        agent: false,
        headers: { 'User-Agent': userAgent, Accept: IMAGE_ACCEPT },
        signal,
        ...(pinned && { lookup: answerWith(pinned) })
      })
      // Once the promise has resolved, this reject changes nothing; a later failure shows where
      // the body is read.
      request.on('error', reject)
      request.on('response', (response) => {
        const { location, 'content-type': contentType = '' } = response.headers
        resolve({
          status: response.statusCode ?? 0,
          ...(location !== undefined && { location }),
          contentType,
          body: response,
          discard: () => response.destroy()
        })
      })
    })
}

function answerWith({ address, family }: PinnedAddress): LookupFunction {
  return (_host, options, callback) => {
    // Node asks for a list when it may try several addresses, and for a single one otherwise.
    if (options.all) callback(null, [{ address, family }])
    else callback(null, address, family)
  }
}
