import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FactParams, type FindingText, type Remedy, shownParams } from '#core/messages/findings/wording-table.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'

/** What is other than people may expect in the game. Warnings of many kinds lead to the same. */
type WarningFact = TextBelow<'findings:generationWarning'>

export type WordWarning = (fact: WarningFact, remedy: Remedy, params?: FactParams) => FindingText

export const warningWords =
  (names: FindingNames): WordWarning =>
  (fact, remedy, params = {}) => {
    const shown = shownParams(params, names)
    return {
      fact: names.t(`findings:generationWarning.${fact}`, shown),
      remedy: names.t(`validation:remedy.${remedy}`, shown),
    }
  }

export const resourceName = ({ sourcePackageId, resourceId }: ExternalResourceRef, names: FindingNames): string =>
  names.resource(sourcePackageId, resourceId)

export const fieldName = (
  { sourcePackageId: packageId, ...target }: ExternalResourceRef,
  path: string,
  names: FindingNames,
): string =>
  names.field(
    target.resourceKind === 'masterData'
      ? { kind: 'masterDataResource', packageId, resourceId: target.resourceId }
      : { kind: 'userDataResource', packageId, resourceId: target.resourceId },
    path,
  )
