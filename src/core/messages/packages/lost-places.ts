import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageRef } from '#core/model/packages/package.ts'

type LostPlace = { readonly package: PackageRef; readonly property: string; readonly name: string }

/** Which property no longer takes the place of an inherited one, and what can be done: nobody edits an added package. */
export const lostPlaceText = (
  t: Translate,
  { package: pkg, property, name }: LostPlace,
  names: Pick<FindingNames, 'package' | 'isAdded'>,
): string =>
  t('pages:hooks.project.placeLost', {
    context: names.isAdded(pkg.packageId) ? 'added' : undefined,
    package: names.package(pkg),
    property,
    name,
  })
