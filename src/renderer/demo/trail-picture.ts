/** The photograph of a mail that came from nowhere, drawn, since its address would lead nowhere, too. */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 560 240">
<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#fbd9a8"/><stop offset=".55" stop-color="#f7ece0"/><stop offset="1" stop-color="#dbe9e4"/></linearGradient></defs>
<path fill="url(#sky)" d="M0 0h560v240H0z"/>
<circle cx="424" cy="74" r="26" fill="#fff4dc"/>
<path fill="#b9cfcb" d="M0 150 92 96l58 34 84-62 96 74 62-34 78 44 90-40v128H0z"/>
<path fill="#7fa49c" d="M0 184 110 140l88 32 104-52 116 62 142-34v92H0z"/>
<path fill="#3f6b62" d="M0 222c90-14 168-46 262-44 104 2 186 36 298 22v40H0z"/>
<g fill="#24423c"><path d="M236 179v-17l-3-10 2-11h8l2 11-2 10 3 17h-4l-2-14-1 14z"/><circle cx="239" cy="136" r="4.5"/><path fill="#e0653f" d="M229 141h6v12h-6z"/>
<path d="M270 178v-15l-3-9 2-10h7l2 10-2 9 3 15h-4l-2-12-1 12z"/><circle cx="273" cy="139" r="4"/><path fill="#e9a63a" d="M263 144h6v11h-6z"/>
<path stroke="#24423c" stroke-width="1.5" d="m248 150 5 28m29-26 4 26"/></g>
</svg>`

/**
 * Worked out once, when the module loads. Base64 has no double quotes, so the result fits into the
 * quoted src attribute of the sale mail, which the raw SVG would end early. btoa throws on
 * characters above U+00FF, so the drawing has to do without them.
 */
export const TRAIL_PICTURE = `data:image/svg+xml;base64,${btoa(SVG)}`
