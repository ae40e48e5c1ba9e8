/*
 * Types into a formula at a caret, takes the first suggestion and compares the text and the new
 * caret. The helper runs the three steps in the order an editor needs them: find the place at the
 * caret, list what fits there, put the first one in. A "|" marks the caret in both input and
 * result. The last test checks the way into storage and back.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { aggregationVocabularyOf } from '#core/transforms/binding-checks/documents/aggregation-vocabulary.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import {
  applyFormulaSuggestion,
  formulaPlaceAt,
  formulaSuggestions,
  formulaTypesOf,
  storedFormula,
} from './formula-suggestions.ts'

const project = buildProject({
  game: {
    types: {
      Item: {
        properties: { price: 'int64', label: 'string', rewards: { elements: { count: 'int32' }, key: ['count'] } },
      },
    },
  },
})
const bound = requirePackage(project, PackageId.trusted('game'))
const types = formulaTypesOf(bound)
const parameters = ['lockTime', 'lockTimeLimit'].map((name) => ({
  name: BindingParameterPath.trusted(name),
  type: { kind: 'primitive', primitiveType: 'int32' } as const,
}))

/** The text before "|" is typed; the first suggestion is taken. */
function suggested(typed: string): string | undefined {
  // Each case needs a "|". Without one the caret would be -1, and slicing up to -1 drops the last
  // character.
  const caret = typed.indexOf('|')
  const formula = typed.replace('|', '')
  const place = formulaPlaceAt(formula, caret)
  const [first] = place === undefined ? [] : formulaSuggestions(place, { parameters, types })
  if (place === undefined || first === undefined) return undefined
  const applied = applyFormulaSuggestion(formula, place, first)
  return `${applied.formula.slice(0, applied.caret)}|${applied.formula.slice(applied.caret)}`
}

// In the fourth case "it" matches both `Item` and `Item.rewards`, and a type stands before its
// lists. The name ends at 9, and the four characters `", "` move the caret to 13, inside the next
// text.
test.each([
  ['2 * $lo|', '2 * $lockTime|'],
  ['2 * $lockTime|', undefined],
  ['1 + su|', '1 + SUM("|", "")'],
  ['SUM("it|", "")', 'SUM("Item", "|")'],
  ['SUM("Item", "|")', 'SUM("Item", "price")|'],
  ['SUM("Item.rewards", "c|") + 1', 'SUM("Item.rewards", "count")| + 1'],
  ['SUM("Gone", "|")', undefined],
  ['12|', undefined],
])('%s becomes %s', (typed, expected) => {
  expect(suggested(typed)).toBe(expected)
})

test('a formula is stored with ids and shown as it was typed', () => {
  // `Itm` is no type here, so the round trip also covers a call that is stored as typed.
  const typed = 'SUM("Item", "price") + MAX("Item.rewards", "count") + MIN("Itm", "price")'
  const stored = storedFormula(typed, types)
  expect(stored.expression).not.toContain('"Item"')
  expect(BindingExpression.renderNames(stored, aggregationVocabularyOf(bound))).toBe(typed)
})
