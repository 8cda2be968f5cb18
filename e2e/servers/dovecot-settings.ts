import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'

/** What a test wants of its server, whichever version is installed. */
export interface DovecotWishes {
  /** All that the server says it can do. */
  readonly capability?: string
  /** What fits into a mailbox. */
  readonly quota?: { readonly messages: number } | { readonly kilobytes: number }
  /** Folders may have a list of who may do what there. */
  readonly accessLists?: true
  /** Lets access tokens sign in, too: what is asked about one, which stands at the end of the address. */
  readonly tokenInfo?: string
  /** Further lines, which all versions read alike. */
  readonly settings?: string
}

export interface DovecotPlace {
  readonly folder: string
  readonly imapPort: number
  readonly imapsPort: number
  readonly password: string
  /** Who owns the mail. */
  readonly owner: { readonly uid: number; readonly gid: number }
  readonly authority: string
}

const root = process.getuid?.() === 0

/** The configuration in the words of the version that is installed: 2.4 has renamed most of them. */
export function dovecotSettings(place: DovecotPlace, wishes: DovecotWishes): string {
  const version = execFileSync('dovecot', ['--version'], { encoding: 'utf8' })
  const own = /^2\.[0-3]\./.test(version) ? oldWords(place, wishes) : newWords(place, wishes)
  return [own, commonWords(place), wishes.settings].join('\n')
}

function commonWords({ folder, imapPort, imapsPort, owner }: DovecotPlace): string {
  const { username } = userInfo()
  // Not every user has a group of their own name.
  const internalGroup = execFileSync('id', ['-gn'], { encoding: 'utf8' }).trim()
  const folders = ['Sent', 'Drafts', 'Trash', 'Junk', 'Archive']
  return `
base_dir = ${folder}/run
log_path = ${folder}/log
protocols = imap
listen = 127.0.0.1
ssl = yes
default_internal_user = ${root ? 'root' : username}
default_internal_group = ${internalGroup}
default_login_user = ${root ? 'nobody' : username}
mail_max_userip_connections = 100
first_valid_uid = 0
auth_failure_delay = 0
mail_uid = ${owner.uid}
mail_gid = ${owner.gid}
namespace inbox {
  inbox = yes
  ${folders.map((name) => `mailbox ${name} {\n    special_use = \\${name}\n    auto = subscribe\n  }`).join('\n  ')}
}
service imap-login {
  chroot =
  inet_listener imap {
    port = ${imapPort}
  }
  inet_listener imaps {
    port = ${imapsPort}
    ssl = yes
  }
}
# Nobody is made to wait for an earlier wrong password.
service anvil {
  chroot =
  unix_listener anvil-auth-penalty {
    mode = 0
  }
}`
}

function oldWords({ folder, password, owner, authority }: DovecotPlace, wishes: DovecotWishes): string {
  const { capability, quota, accessLists, tokenInfo } = wishes
  const settings = [
    `ssl_cert = <${folder}/c.pem`,
    `ssl_key = <${folder}/k.pem`,
    `mail_location = maildir:${folder}/mail/%u`,
    `passdb {\n driver = static\n args = password=${password}\n}`,
    `userdb {\n driver = static\n args = uid=${owner.uid} gid=${owner.gid} home=${folder}/mail/%u\n}`
  ]
  if (capability) settings.push(`protocol imap {\n imap_capability = ${capability}\n}`)
  if (quota) {
    const limit = 'messages' in quota ? `messages=${quota.messages}` : `storage=${quota.kilobytes}K`
    settings.push('mail_plugins = $mail_plugins quota')
    settings.push(`plugin {\n quota = count\n quota_vsizes = yes\n quota_rule = *:${limit}\n}`)
  }
  if (accessLists) settings.push('mail_plugins = $mail_plugins acl', 'plugin {\n acl = vfile\n}')
  if (tokenInfo) {
    const file = join(folder, 'oauth2.conf')
    writeFileSync(file, `tokeninfo_url = ${tokenInfo}\nusername_attribute = email\ntls_ca_cert_file = ${authority}\n`)
    settings.push('auth_mechanisms = plain xoauth2')
    settings.push(`passdb {\n driver = oauth2\n mechanisms = xoauth2\n args = ${file}\n}`)
  }
  return settings.join('\n')
}

function newWords({ folder, password, owner, authority }: DovecotPlace, wishes: DovecotWishes): string {
  const { capability, quota, accessLists, tokenInfo } = wishes
  const home = `${folder}/mail/%{user}`
  const settings = [
    'dovecot_config_version = 2.4.0',
    'dovecot_storage_version = 2.4.0',
    `ssl_server_cert_file = ${folder}/c.pem`,
    `ssl_server_key_file = ${folder}/k.pem`,
    'mail_driver = maildir',
    `mail_path = ${home}`,
    `passdb static {\n password = ${password}\n}`,
    `userdb static {\n fields {\n  uid = ${owner.uid}\n  gid = ${owner.gid}\n  home = ${home}\n }\n}`,
    // Some tests listen in on the line, and would see nothing of a compressed one.
    capability ? `imap_capability = ${capability}` : 'imap_capability {\n "COMPRESS=DEFLATE" = no\n}'
  ]
  if (quota) {
    const limit = 'messages' in quota ? `message_count = ${quota.messages}` : `storage_size = ${quota.kilobytes}K`
    settings.push('mail_plugins {\n quota = yes\n}', `quota User {\n driver = count\n ${limit}\n}`)
  }
  if (accessLists) settings.push('mail_plugins {\n acl = yes\n}', 'acl_driver = vfile')
  if (tokenInfo) {
    settings.push('auth_mechanisms = plain xoauth2', 'passdb oauth2 {\n mechanisms_filter = xoauth2\n}')
    settings.push(
      `oauth2 {\n introspection_mode = auth\n tokeninfo_url = ${tokenInfo}\n username_attribute = email\n ssl_client_ca_file = ${authority}\n}`
    )
  }
  return settings.join('\n')
}
