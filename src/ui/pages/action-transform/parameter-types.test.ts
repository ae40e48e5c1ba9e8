/*
 * Checks how a parameter's next type follows from its present type, the raw input and the choice.
 * The calls run while the table is built, so the test body only compares. Without a choice a type
 * and its list swap places; with one, the input must restore to a parameter type or the result is
 * undefined.
 */
import { expect, test } from 'vitest'
import type { ParameterType } from '#core/values/types/property-type.ts'
import { chosenParameterType } from './parameter-types.ts'

const choice: ParameterType = { kind: 'enum', values: ['easy', 'hard'] }
const choices: ParameterType = { kind: 'list', elementType: choice }
const number: ParameterType = { kind: 'primitive', primitiveType: 'int32' }

test.each([
  ['another kind', chosenParameterType(choice, number, 'int32'), number],
  ['a list of the same values', chosenParameterType(choice, undefined, undefined), choices],
  ['one of the same values', chosenParameterType(choices, undefined, undefined), choice],
  [
    'no kind that cannot be handed over',
    chosenParameterType(choice, { kind: 'localizedString' }, 'localizedString'),
    undefined,
  ],
])('a parameter becomes %s', (_, type, expected) => {
  expect(type).toEqual(expected)
})
