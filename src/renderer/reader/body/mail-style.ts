import { QUOTE_STYLE } from './quote-toggle.ts'

/** On the root while a mail is wider than the reader. */
export const FIT_ATTRIBUTE = 'data-pelliwick-fit'
/** On a table that the mail has made wider than the reader, and on the small pictures in it, which stay as they are. */
export const NARROWED_ATTRIBUTE = 'data-pelliwick-narrowed'
/** How wide a picture is that has to give way, too. */
export const WIDTH_PROPERTY = '--pelliwick-width'
/** The shape of a picture that became narrower than the mail says. */
export const SHAPE_PROPERTY = '--pelliwick-shape'
/** On an image that isn't there. */
export const ABSENT_ATTRIBUTE = 'data-pelliwick-absent'
/** On what the dark theme turns over, and on what it turns back within that. */
export const TURN_ATTRIBUTE = 'data-pelliwick-turn'
export type Turn = 'over' | 'back'
/** The colour that lay behind an element which is turned back. */
export const GROUND_PROPERTY = '--pelliwick-ground'

/**
 * Rules in :where() weigh nothing, so that every rule of the mail's own wins over them. Images shrink with the
 * reader but keep the shape that the mail gives them: old mail stretches a single dot to make room.
 * No rule of the mail's keeps its text from being selected, or hides the ring around the link that has the keyboard:
 * what is important in a layer wins over all that stands in none.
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
table[${NARROWED_ATTRIBUTE}]{width:100%!important;min-width:0!important;overflow-wrap:break-word}
img[${NARROWED_ATTRIBUTE}]{max-width:none!important}
img[style*="${WIDTH_PROPERTY}"]{width:var(${WIDTH_PROPERTY})!important;max-width:100%!important}
img[style*="${SHAPE_PROPERTY}"]{height:auto!important;aspect-ratio:var(${SHAPE_PROPERTY})!important}
pre.plain{margin:0;font:inherit;white-space:pre-wrap;unicode-bidi:plaintext}
pre.plain.endless{unicode-bidi:normal}
pre.plain.unbroken{font-kerning:none;font-variant-ligatures:none}
blockquote{margin:4px 0 0;padding:0 0 0 14px;border-left:3px solid #d9d9de;color:#6e6e73}
h1,h2,h3{line-height:1.35}
h3{margin:1.3em 0 .5em;font-size:16px}
ul{margin:.4em 0 1em;padding-left:2em}
li{margin:.35em 0}
p{margin:0 0 1em}
@layer{*{user-select:text!important}:any-link:focus-visible{outline:revert!important}}
`

/**
 * A browser draws a torn page beside the alternative text of an image that isn't there, and forgets its size. The
 * icon can't be styled, so all of it is hidden and the text drawn again.
 */
const ABSENT_STYLE = `
:where(img[${ABSENT_ATTRIBUTE}]){display:inline-block;position:relative;overflow:hidden}
img[${ABSENT_ATTRIBUTE}]{visibility:hidden!important}
img[${ABSENT_ATTRIBUTE}]::before{content:attr(alt);visibility:visible;position:absolute;inset:0}
`

const DARK = ':root[data-theme="dark"]'
const OVER = `[${TURN_ATTRIBUTE}="over"]`
const BACK = `[${TURN_ATTRIBUTE}="back"]`

/** Turns what was written for white paper, and turns the pictures in it back, each once. */
const DARK_STYLE = `
${DARK}:has(>body${OVER}),${DARK} body${OVER}{background:transparent!important}
${DARK} ${OVER}{filter:invert(1) hue-rotate(180deg) contrast(.83)}
${DARK} ${OVER} :is(img,video,svg,canvas,${BACK}):not([${ABSENT_ATTRIBUTE}],${BACK} *,svg *){filter:invert(1) hue-rotate(180deg)}
${DARK} ${BACK}[style*="${GROUND_PROPERTY}"]{background-color:var(${GROUND_PROPERTY})!important}
`

export const MAIL_STYLE = BASE_STYLE + ABSENT_STYLE + QUOTE_STYLE + DARK_STYLE
