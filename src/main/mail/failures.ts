/** Sentences that mean the same over IMAP and the Gmail API. */

export const GONE_MESSAGE = 'This message is no longer on the server. Refresh and try again.'

export const READ_ONLY_MESSAGE = 'This folder can only be read.'

export const TOO_LARGE_MESSAGE =
  'This message is too large for your mail server. Remove some attachments and try again.'

const MEBIBYTE = 1024 * 1024

export function sourceTooLargeMessage(maxBytes: number): string {
  const megabytes = Math.round(maxBytes / MEBIBYTE)
  return `This message is larger than ${megabytes} MB, so its attachments can't be opened here.`
}
