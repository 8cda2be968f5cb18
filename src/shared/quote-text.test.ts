import { expect, test } from 'vitest'
import { attributionStart, ownLines } from './quote-text.ts'

const ANN = 'Ann Lee <ann@mail.test>'

test.each([
  ['English', `On Wed, Jun 3, 2026 at 10:00 AM ${ANN}\nwrote:`],
  ['German', `Am Mi., 3. Juni 2026 um 10:00 Uhr schrieb Ann Lee von den Lampen <\nann@mail.test>:`],
  ['French', `Le mer. 3 juin 2026 à 10:00, ${ANN} a\nécrit :`],
  ['Spanish', `El mié, 3 jun 2026 a las 10:00, Ann Lee (<ann@mail.test>)\nescribió:`],
  ['Portuguese', `Em qua., 3 de jun. de 2026 às 10:00, ${ANN} escreveu:`],
  ['Italian', `Il giorno mer 3 giu 2026 alle ore 10:00 ${ANN}\nha scritto:`],
  ['Italian, with a long name', `Il giorno mer 3 giu 2026 alle ore 10:00 Ann Maria\nLee <ann80@mail.test> ha scritto:`],
  ['Dutch', `Op wo 3 jun 2026 om 10:00 schreef ${ANN}:`],
  ['Swedish', `Den ons 3 juni 2026 kl 10:00 skrev ${ANN}:`],
  ['Finnish', `ke 3. kesäk. 2026 klo 10.00 Ann Lee (ann@mail.test) kirjoitti:`],
  ['Polish', `śr., 3 cze 2026 o 10:00 ${ANN} napisał(a):`],
  ['Czech', `st 3. 6. 2026 v 10:00 odesílatel ${ANN} napsal:`],
  ['Russian', `ср, 3 июн. 2026 г. в 10:00, ${ANN}:`],
  ['Ukrainian', `ср, 3 черв. 2026 р. о 10:00 ${ANN} пише:`],
  ['Turkish', `${ANN}, 3 Haz 2026 Çar, 10:00 tarihinde şunu\nyazdı:`],
  ['Arabic', `في الأربعاء، ٣ يونيو ٢٠٢٦ في ١٠:٠٠ ص تمت كتابة ما يلي بواسطة ${ANN}:`],
  ['Hebrew', 'בתאריך יום ד׳, 3 ביוני 2026 ב-10:00 מאת Ann Lee <\u202aann@mail.test\u202c\u200f>:\u202c'],
  ['Chinese', `${ANN} 于2026年6月3日周三 10:00写道：`],
  ['Japanese', `2026年6月3日(水) 10:00 ${ANN}:`],
  ['Korean', `2026년 6월 3일 (수) 오전 10:00, Ann Lee <ann@mail.test>님이 작성:`],
  ['a webmail’s header', 'Gesendet: Mittwoch, 3. Juni 2026\nVon: "Ann Lee" <ann@mail.test>\nAn: me@mail.test'],
  ['Outlook’s header in Spanish', 'De: Ann Lee\nEnviado el: miércoles, 3 de junio de 2026 10:00\nPara: Bo'],
  ['a header in bold', '*Fra:* Ann Lee\n*Sendt:* 3. juni 2026\n*Til:* Bo'],
  ['a line between hyphens', '-----Mensagem original-----'],
  ['a signature', '--']
])('a mail’s own words end above the quote: %s', (_name, introduction) => {
  const lines = ['Yes, at 10:00 on 3.6.2026.', '', ...introduction.split('\n'), 'Shall we meet?']
  expect(ownLines(lines)).toEqual(lines.slice(0, 2))
})

test.each([
  ['Here is what Ann wrote:', 'Buy lamps.'],
  ['Bring the original message of 3.6.2026:', 'I need it.'],
  ['Datum: 3.6.2026', 'Von: 10:00 Uhr', 'Bis: 11:00 Uhr']
])('and go on after %j', (...lines) => {
  expect(ownLines(lines)).toEqual(lines)
})

test('a quote below is a sign, too, and what stands above its introduction is not', () => {
  expect(ownLines(['Yes.', 'Ann wrote:', '', '> No?', 'OK.'])).toEqual(['Yes.'])
  expect(attributionStart(['See you on 3.6.2026', 'On 1.6.2026 Ann wrote:'], 1)).toBe(1)
  expect(attributionStart(['See you on 3.6.2026', `On 1.6.2026 ${ANN} wrote:`], 1)).toBe(1)
})

test('no mail makes the search run for ever', () => {
  for (const line of [
    'wrote:',
    `${'a'.repeat(130)}@${'a'.repeat(130)} wrote:`,
    'From: a',
    `${'1'.repeat(150)}<a@b`,
    '- '.repeat(5000)
  ]) {
    expect(ownLines(Array<string>(20_000).fill(line))).toHaveLength(20_000)
  }
  expect(ownLines([`${':'.repeat(400_000)}a`])).toHaveLength(1)
})
