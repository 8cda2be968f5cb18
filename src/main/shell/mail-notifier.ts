import type { Notification } from 'electron'
import { z } from 'zod'
import type { AppCommand } from '../../bridge/system.ts'
import { parse } from '../../shared/validation.ts'

const MAX_NOTIFICATION_TITLE_CHARS = 200
const MAX_NOTIFICATION_BODY_CHARS = 500
const MAX_MAIL_ID_CHARS = 1300
const MAX_KEPT = 20

/** Account and folder, then either the folder's number and the message's, or Gmail's own id. */
const MAIL_ID_FORMAT = /^[^\u0000-\u001f\u007f]+:(?:\d{1,10}:\d{1,10}|gmail:\S{1,300})$/

const mailNotificationSchema = z.strictObject({
  title: z
    .string('must be text')
    .trim()
    .min(1, 'must not be empty')
    .max(MAX_NOTIFICATION_TITLE_CHARS, `must have at most ${MAX_NOTIFICATION_TITLE_CHARS} characters`),
  body: z
    .string('must be text')
    .max(MAX_NOTIFICATION_BODY_CHARS, `must have at most ${MAX_NOTIFICATION_BODY_CHARS} characters`),
  mailId: z
    .string('must be a mail id')
    .max(MAX_MAIL_ID_CHARS, 'must be a mail id')
    .regex(MAIL_ID_FORMAT, 'must be a mail id')
    .optional()
})

type SystemNotice = Pick<Notification, 'once' | 'show'>

interface Collaborators {
  readonly platform: NodeJS.Platform
  readonly isSupported: () => boolean
  readonly create: (text: { readonly title: string; readonly body: string }) => SystemNotice
  readonly showWindow: () => void
  readonly send: (command: AppCommand) => void
}

export interface MailNotifier {
  notify(request: unknown): void
}

/** Shows what the page has to say about new mail; a click opens the mail. */
export function createMailNotifier(system: Collaborators): MailNotifier {
  // A notice that nobody holds is collected, and its click goes nowhere.
  let kept: readonly SystemNotice[] = []
  const release = (notice: SystemNotice) => {
    kept = kept.filter((each) => each !== notice)
  }

  return {
    notify(request) {
      const { title, body, mailId } = parse(mailNotificationSchema, request, 'Invalid notification')
      if (!system.isSupported()) return

      const notice = system.create({
        title: plainNotificationText(title, system.platform),
        body: plainNotificationText(body, system.platform)
      })
      notice.once('click', () => {
        release(notice)
        system.showWindow()
        if (mailId !== undefined) system.send({ type: 'open-mail', mailId })
      })
      notice.once('close', () => release(notice))
      kept = [...kept, notice].slice(-MAX_KEPT)
      notice.show()
    }
  }
}

/** Linux reads markup in notices, and a sender's name is not to be trusted with any. */
function plainNotificationText(text: string, platform: NodeJS.Platform): string {
  return platform === 'linux' ? text.replaceAll('<', '‹').replaceAll('>', '›') : text
}
