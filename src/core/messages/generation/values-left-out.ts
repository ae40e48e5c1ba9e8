import type { PropertyLeftOut } from '#codegen/emit/run/generation-outcome.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { textLine } from '#core/messages/findings/wording-table.ts'
import { PLACE_SEPARATOR } from '#core/messages/name-list.ts'
import { warningWords } from './warning-words.ts'

/** One line for all types of the project's own packages, and one for each added package: nobody can edit its types. */
export function valuesLeftOutLines(values: readonly PropertyLeftOut[], names: FindingNames): readonly string[] {
  const word = warningWords(names)
  const byRemedy = Map.groupBy(values, ({ type: { packageId } }) => (names.isAdded(packageId) ? packageId : undefined))
  return Array.from(byRemedy, ([packageId, alike]) => {
    const properties = alike.map((value) => propertyName(value, names))
    const text =
      packageId === undefined
        ? word('valuesLeftOut', 'bindNeededToAssets', { properties })
        : word('valuesLeftOut', 'useOtherVersionIfNeeded', { properties, package: names.package({ packageId }) })
    return textLine(text, names.t)
  })
}

const propertyName = ({ type, lists, ...property }: PropertyLeftOut, names: FindingNames): string =>
  [names.type(type), ...lists, lists.length === 0 ? names.column(type, property) : property.propertyName].join(
    PLACE_SEPARATOR,
  )
