import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import { parse } from '../../shared/validation.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import type { UpdateService } from './update-service.ts'

const autoDownloadSchema = z.boolean('must be on or off')

export function registerUpdateIpc(ipc: TrustedIpc, updates: UpdateService): void {
  ipc.handle(IPC.systemUpdateGetState, () => updates.getState())
  ipc.handle(IPC.systemUpdateSetAutoDownload, (_event, enabled) =>
    updates.setAutoDownload(parse(autoDownloadSchema, enabled))
  )
  ipc.handle(IPC.systemUpdateCheck, () => updates.check())
  ipc.handle(IPC.systemUpdateDownload, () => updates.download())
  ipc.handle(IPC.systemUpdateInstall, () => updates.install())
}
