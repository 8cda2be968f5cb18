/*
 * Starts an HTTPS server on the test certificate and leaves listening, answering and stopping to
 * serve. createCertificates must come first, since the key and certificate are read right after
 * it.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:https'
import { certificates, createCertificates } from './certificates.ts'
import { type Answer, serve, type WebServer } from './web-server.ts'

export type { Answer }
export type SecureServer = WebServer

/** An HTTPS server for the names of our test certificate. */
export function startSecureServer(answer: Answer): Promise<SecureServer> {
  createCertificates()
  const server = createServer({ key: readFileSync(certificates.key), cert: readFileSync(certificates.certificate) })
  return serve(server, 'https', answer)
}
