import { canHoldMail, type ListedFolder } from './list-folders.ts'

/** What servers and mail programs call these folders besides the names that the library knows, in small letters. */
const NAMES: readonly (readonly [specialUse: string, names: readonly string[]])[] = [
  [
    '\\Sent',
    [
      'gönderilenler',
      'gönderilen öğeler',
      'gönderilen postalar',
      'gönderilen',
      'courrier envoyé',
      'skickade objekt',
      'odeslané zprávy',
      'elements enviats',
      'poslane stavke',
      'poslate stavke',
      'изпратени елементи',
      'надіслані елементи',
      'відправлені',
      'العناصر المرسلة',
      'الرسائل المرسلة',
      'mục đã gửi',
      'รายการที่ส่ง',
      '已发邮件',
      '已傳送郵件',
      '寄件備份匣',
      '送信済みメッセージ',
      '보낸편지함',
      '보낸메일함'
    ]
  ],
  ['\\Drafts', ['bản nháp', 'แบบร่าง', '草稿夾', '임시보관함']],
  [
    '\\Trash',
    [
      'silinenler',
      'silinen öğeler',
      'silinmiş postalar',
      'gelöschte nachrichten',
      'eliminados',
      'odstránená pošta',
      'изтрити елементи',
      'видалені елементи',
      'سلة المهملات',
      '已删除',
      '已删除消息',
      '刪除的郵件',
      '已刪除的郵件',
      '已刪除郵件',
      '削除済みメッセージ',
      '지운편지함',
      '삭제된 항목'
    ]
  ],
  ['\\Junk', ['spamverdacht', 'البريد العشوائي', '垃圾电子邮件', '스팸편지함', '스팸메일함']]
]

/** Has the name of a folder tell its use where neither the server nor the library knows one for that. */
export function withRolesByName(folders: readonly ListedFolder[]): ListedFolder[] {
  const listed = folders.map((folder) =>
    folder.specialUseSource === 'name' && isMisread(folder, folders) ? { ...folder, specialUse: undefined } : folder
  )
  const roles = new Map<ListedFolder, string>()
  const outermostFirst = listed.toSorted((one, other) => one.path.length - other.path.length)
  for (const [specialUse, names] of NAMES) {
    if (listed.some((folder) => folder.specialUse === specialUse)) continue
    const folder = outermostFirst.find(({ name }) => names.includes(name.toLowerCase().normalize()))
    if (folder && !folder.specialUse) roles.set(folder, specialUse)
  }
  return listed.map((folder) => ({ ...folder, specialUse: folder.specialUse ?? roles.get(folder) }))
}

/**
 * "Invoices/Archive" is for invoices, unless such folders lie there side by side; and what lies in the trash is on its
 * way out.
 */
function isMisread(folder: ListedFolder, folders: readonly ListedFolder[]): boolean {
  const isIn = ({ path }: ListedFolder, parent: ListedFolder) =>
    parent.delimiter !== '' && path.startsWith(parent.path + parent.delimiter)
  return folders.some((parent) => {
    if (!isIn(folder, parent) || parent.path.toUpperCase() === 'INBOX' || !canHoldMail(parent)) return false
    if (parent.specialUse === '\\Trash' || parent.specialUse === '\\Junk') return true
    const hasOthers = folders.some((each) => each !== folder && each.specialUse && isIn(each, parent))
    return folder.specialUse === '\\Archive' && !hasOthers
  })
}
