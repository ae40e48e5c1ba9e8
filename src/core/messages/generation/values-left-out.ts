import type { PropertyLeftOut } from '#codegen/emit/run/generation-outcome.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { textLine } from '#core/messages/findings/wording-table.ts'
import { PLACE_SEPARATOR } from '#core/messages/name-list.ts'
import { warningWords } from './warning-words.ts'

/** One line for the whole project; nothing where the game gets all that it could need. */
export function valuesLeftOutText(values: readonly PropertyLeftOut[], names: FindingNames): string | undefined {
  if (values.length === 0) return undefined
  const properties = values.map(({ type, lists, ...property }) =>
    [names.type(type), ...lists, lists.length === 0 ? names.column(type, property) : property.propertyName].join(
      PLACE_SEPARATOR,
    ),
  )
  return textLine(warningWords(names)('valuesLeftOut', 'bindNeededToAssets', { properties }), names.t)
}
