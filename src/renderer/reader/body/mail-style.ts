import { QUOTE_STYLE } from './quote-toggle.ts'

/** On the root while a mail is wider than the reader. */
export const FIT_ATTRIBUTE = 'data-pelliwick-fit'

/**
 * Rules in :where() weigh nothing, so that every rule of the mail's own wins over them. Images shrink with the
 * reader but keep the shape that the mail gives them: old mail stretches a single dot to make room.
 */
const BASE_STYLE = `
:root{color-scheme:light!important;scrollbar-width:thin;scrollbar-color:#9a9ca5 transparent}
html,body{margin:0;padding:0;background:transparent}
body{color:#1d1d1f;font:15px/1.65 system-ui,-apple-system,"Segoe UI","Inter","PingFang SC","Microsoft YaHei","Noto Sans CJK SC",sans-serif;-webkit-font-smoothing:antialiased}
:where(body){overflow-wrap:break-word}
:where(img){max-width:100%;height:auto}
:where(img[width][height]:not([style*="height"])){aspect-ratio:attr(width type(<number>))/attr(height type(<number>))}
:where(img[height]:not([width],[style*="height"])){height:attr(height px);object-fit:contain}
:where(table img){max-width:100vw}
:where([${FIT_ATTRIBUTE}] body){overflow-wrap:anywhere}
:where([${FIT_ATTRIBUTE}] table img){max-width:100%}
a{color:#007aff}
table{max-width:100%}
pre.plain{margin:0;font:inherit;white-space:pre-wrap;unicode-bidi:plaintext}
blockquote{margin:4px 0 0;padding:0 0 0 14px;border-left:3px solid #d9d9de;color:#6e6e73}
h1,h2,h3{line-height:1.35}
h3{margin:1.3em 0 .5em;font-size:16px}
ul{margin:.4em 0 1em;padding-left:2em}
li{margin:.35em 0}
li::marker{color:#1d1d1f}
p{margin:0 0 1em}
`

/** Turns a mail that was written for white paper, and turns its pictures back. */
const DARK_STYLE = `
:root[data-theme="dark"],:root[data-theme="dark"] body{background:transparent!important}
:root[data-theme="dark"] body{filter:invert(1) hue-rotate(180deg) contrast(.83)}
:root[data-theme="dark"] :is(img,video,svg,canvas){filter:invert(1) hue-rotate(180deg)}
:root[data-theme="dark"] img{color:#e7e8eb}
`

export const MAIL_STYLE = BASE_STYLE + QUOTE_STYLE + DARK_STYLE
