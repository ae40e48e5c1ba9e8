import { lowerFirst, upperFirst } from './letter-case.ts'
import { DomainTypeName, NAME_MAX_LENGTH, PropertyName } from './names.ts'

/** The name of a type that is nearest to a text; nothing when the text has no letter from A to Z. */
export const suggestedTypeName = (text: string): DomainTypeName | undefined => {
  const words = wordsOf(text)
  return words.length === 0 ? undefined : DomainTypeName.trusted(shortened(words.map(upperFirst).join('')))
}

export const suggestedPropertyName = (text: string): PropertyName | undefined => {
  const [first, ...others] = wordsOf(text)
  if (first === undefined) return undefined
  return PropertyName.trusted(shortened([withSmallBeginning(first), ...others.map(upperFirst)].join('')))
}

/** The name, or the next number behind it that is free. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(name)) return name
  const [digits = ''] = /[1-9][0-9]{0,5}$/.exec(name) ?? []
  const stem = name.slice(0, name.length - digits.length)
  for (let number = digits === '' ? 2 : Number(digits) + 1; ; number += 1) {
    const numbered = `${stem.slice(0, NAME_MAX_LENGTH - String(number).length)}${number}`
    if (!isTaken(numbered)) return numbered
  }
}

/** As people type it with an input method on, and without accents. */
function wordsOf(text: string): readonly string[] {
  const plain = text.normalize('NFKD').replace(/\p{M}/gu, '')
  const [first, ...others] = plain.replace(/^[^A-Za-z]+/, '').match(/[A-Za-z0-9]+/g) ?? []
  return first === undefined ? [] : [first, ...others]
}

const shortened = (name: string): string => name.slice(0, NAME_MAX_LENGTH)

/** "HPMax" becomes "hpMax". */
const withSmallBeginning = (word: string): string =>
  lowerFirst(word.replace(/^[A-Z]+(?=[A-Z][a-z]|[0-9]|$)/, (initials) => initials.toLowerCase()))
