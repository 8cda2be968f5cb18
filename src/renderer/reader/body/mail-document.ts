import type { Theme } from '../../../bridge/system.ts'
import { htmlToText } from '../../../shared/html-to-text.ts'
import { isForwardedMail } from '../../../shared/quote-text.ts'
import { withoutPiledMarks } from './endless-words.ts'
import { type InlineImages, sanitizedBody } from './mail-html.ts'
import { MAIL_STYLE, TURN_ATTRIBUTE, type Turn } from './mail-style.ts'
import { linkifyText, plainTextWithFold } from './plain-text-body.ts'

interface MailDocumentInput {
  readonly html?: string | undefined
  readonly text?: string | undefined
  readonly subject: string
}

export interface MailDocumentOptions {
  readonly loadRemoteImages: boolean
  readonly inlineImages?: InlineImages
  readonly theme: Theme
}

const NO_IMAGES: InlineImages = new Map()

/** What is left of a tag where a stored body was cut, often megabytes of a picture. */
const CUT_TAG = /<[a-z][^<>]*$/i

/** Nothing that a mail says about its height may stretch the document to the frame that follows it. */
const OWN_HEIGHT = 'style="height: auto !important; min-height: 0 !important"'

/** A mail as a document of its own, for a frame in which nothing can run. */
export function buildMailDocument(
  { html = '', text = '', subject }: MailDocumentInput,
  { loadRemoteImages, inlineImages = NO_IMAGES, theme }: MailDocumentOptions
): string {
  const isHtml = /\S/.test(html)
  const expanded = isForwardedMail(subject, isHtml ? html : text)
  const markup = isHtml ? sanitizedBody(html, expanded, inlineImages) : ''
  const body = /\S/.test(markup)
    ? markup
    : plainTextWithFold(text || htmlToText(html.replace(CUT_TAG, '')), { expanded, render: linkifyText })
  return [
    '<!doctype html>',
    `<html data-theme="${theme === 'dark' ? 'dark' : 'light'}" ${OWN_HEIGHT}>`,
    '<head>',
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${contentPolicy(loadRemoteImages)}">`,
    '<meta name="referrer" content="no-referrer">',
    '<base target="_blank">',
    `<style>${MAIL_STYLE}</style>`,
    '</head>',
    `<body ${TURN_ATTRIBUTE}="${'over' satisfies Turn}" ${OWN_HEIGHT}>${withoutPiledMarks(body)}</body>`,
    '</html>'
  ].join('')
}

function contentPolicy(loadRemoteImages: boolean): string {
  return [
    "default-src 'none'",
    `img-src data: cid: blob:${loadRemoteImages ? ' https: mail-media:' : ''}`,
    `style-src 'unsafe-inline'${loadRemoteImages ? ' https:' : ''}`,
    `font-src data:${loadRemoteImages ? ' https:' : ''}`,
    "script-src 'none'",
    "form-action 'none'",
    'upgrade-insecure-requests'
  ].join('; ')
}
