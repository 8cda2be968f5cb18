import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

const USER_NAMESPACES_RESTRICTED = '/proc/sys/kernel/apparmor_restrict_unprivileged_userns'

/** An installer sets the sandbox up as root; an Electron that npm has fetched has only user namespaces for it. */
export function sandboxSwitches() {
  if (process.platform !== 'linux') return []
  const obstacle = sandboxObstacle()
  if (!obstacle) return []
  console.log(`${obstacle}, so this development run starts without Electron’s sandbox.`)
  return ['--no-sandbox']
}

function sandboxObstacle() {
  if (process.getuid() === 0) return 'You are root'
  const restricted =
    existsSync(USER_NAMESPACES_RESTRICTED) && readFileSync(USER_NAMESPACES_RESTRICTED, 'utf8').trim() === '1'
  // Without the program nothing is known, and the sandbox stays.
  const { error, status } = spawnSync('unshare', ['-Ur', 'true'])
  return restricted || (!error && status !== 0) ? 'This system allows no user namespaces' : null
}
