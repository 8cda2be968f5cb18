import { expect, test } from 'vitest'
import { pressKey, type RecipientField, recipientsOf, typeRecipient } from './edit-recipients.ts'

const ANN = 'Ann <ann@x.test>'
const CAT = 'cat@x.test'
const ALL = `${ANN}, Bob <bob@x.test>, ${CAT}`

/** Keys by their names, the cursor standing at the start; what is typed letter by letter; and "=" before a whole text. */
function press(field: RecipientField, key: string): RecipientField {
  if (key.startsWith('=')) return typeRecipient(field, key.slice(1))
  if (/^(?:Ctrl|[A-Z][a-z]+[A-Z]?)/.test(key)) return pressKey(field, key, false, true) ?? field
  return [...key].reduce((before, letter) => typeRecipient(before, (before.entries[before.at] ?? '') + letter), field)
}

test.each([
  [
    'separators and Enter end a person',
    '',
    'al@x.test, dan;"Lee, B" <b@x.test>|Enter|e',
    'al@x.test, dan, "Lee, B" <b@x.test>, e'
  ],
  ['an arrow leads to who stands before the input', `${ALL}, d`, 'ArrowLeft|ArrowLeft|Delete', `${ANN}, ${CAT}, d`],
  ['and behind the last comes the input', ALL, 'ArrowLeft|ArrowLeft|ArrowRight|ArrowRight|Delete', ALL],
  ['whoever is chosen stays when the next is typed', ALL, 'ArrowLeft|eve', `${ALL}, eve`],
  ['and what is half typed stays apart from them', `${ANN}, jon`, 'ArrowLeft|eve', `${ANN}, jon, eve`],
  ['Backspace chooses first', ALL, 'Backspace', ALL],
  ['and takes out then', `${ANN}, ${CAT}`, 'Backspace|Backspace', `${ANN}, `],
  ['all are taken out at once', ALL, 'Ctrl+a|Delete', ''],
  [
    'everybody comes back in their place',
    ALL,
    'ArrowLeft|ArrowLeft|Delete|ArrowLeft|Delete|eve|Ctrl+z|Ctrl+z|Ctrl+z|Ctrl+z',
    ALL
  ],
  ['a person and their comma are one step', '', 'al@x.test, bo@x.test, |Ctrl+z', 'al@x.test,'],
  ['and goes again', ALL, 'Ctrl+a|Delete|Ctrl+z|Ctrl+y', ''],
  [
    'someone is corrected in their place',
    'bo, cat, ev',
    'ArrowLeft|ArrowLeft|Enter|@x.test|Enter|e',
    'bo@x.test, cat, eve'
  ],
  ['a comma makes two of one', `Al Bo, ${ANN}`, 'ArrowLeft|ArrowLeft|Enter|=Al, Bo|e', `Al, Bo, ${ANN}, e`],
  ['Escape leaves a person as they were', ALL, 'ArrowLeft|ArrowLeft|Enter|xyz|Escape|eve', `${ALL}, eve`],
  ['and so does undoing', ALL, 'eve,|ArrowLeft|Enter|Ctrl+z', `${ALL}, eve,`],
  [
    'undoing a correction begins none',
    `al, ${CAT}`,
    'ArrowLeft|ArrowLeft|Enter|=dan|Enter|Ctrl+z|eve',
    `al, ${CAT}, eve`
  ],
  ['a quote that is open takes in nobody', `Al, ${ANN}`, 'ArrowLeft|ArrowLeft|Enter|="Al', `"Al", ${ANN}, `]
])('%s', (_what, before, keys, after) => {
  expect(keys.split('|').reduce(press, recipientsOf(before)).text).toBe(after)
})

test('a key that is held takes nobody out, chooses nobody and ends no correction', () => {
  const field = recipientsOf(ALL)
  expect(pressKey(field, 'Backspace', true)).toBeNull()
  expect(pressKey(press(field, 'Backspace'), 'Backspace', true)?.text).toBe(ALL)
  const corrected = press(press(field, 'Backspace'), 'Enter')
  expect(pressKey(corrected, 'Enter', true)).toBe(corrected)
})
