// Long numbers are everywhere in mail. Their check digits tell the few that are worth hiding.

const CARD_NETWORKS = new RegExp(
  `^(?:${[
    /4(?:\d{12}|\d{15}|\d{18})/, // Visa
    /(?:5[1-5]\d\d|22[2-9]\d|2[3-6]\d\d|27[01]\d|2720)\d{12}/, // Mastercard
    /3[47]\d{13}/, // American Express
    /62\d{14,17}/, // UnionPay
    /(?:6011|65\d\d)\d{12}/, // Discover
    /35(?:2[89]|[3-8]\d)\d{12}/ // JCB
  ]
    .map(({ source }) => source)
    .join('|')})$`
)

const ID_WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]

export function isCardNumber(digits: string): boolean {
  return CARD_NETWORKS.test(digits) && !/^(\d)\1+$/.test(digits) && passesLuhn(digits)
}

/** ISO 13616. */
export function isIban(candidate: string): boolean {
  const compact = candidate.replaceAll(' ', '')
  if (compact.length < 15 || compact.length > 34) return false
  let remainder = 0
  for (const character of compact.slice(4) + compact.slice(0, 4)) {
    const value = Number.parseInt(character, 36)
    remainder = (remainder * (value < 10 ? 10 : 100) + value) % 97
  }
  return remainder === 1
}

/** A Chinese resident identity number, by GB 11643-1999. */
export function isIdentityNumber(candidate: string): boolean {
  const sum = ID_WEIGHTS.reduce((total, weight, index) => total + weight * Number(candidate[index]), 0)
  return '10X98765432'[sum % 11] === candidate[17]?.toUpperCase()
}

function passesLuhn(digits: string): boolean {
  let sum = 0
  for (let place = 0; place < digits.length; place++) {
    const value = Number(digits[digits.length - 1 - place]) * (place % 2 === 0 ? 1 : 2)
    sum += value > 9 ? value - 9 : value
  }
  return sum % 10 === 0
}
