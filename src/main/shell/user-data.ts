/*
 * Builds paths inside Electron's user data folder, looked up at each call.
 */
import { join } from 'node:path'
import { app } from 'electron'

export const userDataPath = (name: string): string => join(app.getPath('userData'), name)
