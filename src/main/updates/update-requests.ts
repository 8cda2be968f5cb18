/*
 * Ties the update requests that arrive over IPC to the methods of the update service. Each channel
 * is registered with the arguments it takes and a handler that hands back the service's answer.
 * Only the switch for automatic downloads takes an argument, which has to be a boolean.
 */
import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import { NO_ARGUMENTS, oneArgument } from '../requests/arguments.ts'
import { register } from '../shell/register-request.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import type { UpdateService } from './update-service.ts'

const autoDownloadSchema = z.boolean('Invalid request: must be on or off')

export function registerUpdateIpc(ipc: TrustedIpc, updates: UpdateService): void {
  register(ipc, IPC.systemUpdateGetState, NO_ARGUMENTS, () => updates.getState())
  register(ipc, IPC.systemUpdateSetAutoDownload, oneArgument(autoDownloadSchema), ([enabled]) =>
    updates.setAutoDownload(enabled)
  )
  register(ipc, IPC.systemUpdateCheck, NO_ARGUMENTS, () => updates.check())
  register(ipc, IPC.systemUpdateDownload, NO_ARGUMENTS, () => updates.download())
  register(ipc, IPC.systemUpdateInstall, NO_ARGUMENTS, () => updates.install())
}
