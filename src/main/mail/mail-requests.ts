/*
 * Passes one IPC object and one set of services to the registrations for accounts, folders,
 * attachments and sending, so that requests of all four kinds work on the same service instances.
 */
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { registerAccountRequests } from './account-requests.ts'
import { registerAttachmentRequests } from './attachment-requests.ts'
import { registerFolderRequests } from './folder-requests.ts'
import type { MailServices } from './mail-services.ts'
import { registerSendingRequests } from './sending/sending-requests.ts'

/** The door to everything that the page asks of its mailboxes. */
export function registerMailIpc(ipc: TrustedIpc, services: MailServices): void {
  registerAccountRequests(ipc, services)
  registerFolderRequests(ipc, services)
  registerAttachmentRequests(ipc, services)
  registerSendingRequests(ipc, services)
}
