import { isCellCause, wordCause } from '#core/messages/rows/cells.ts'
import { formatHostUnavailable } from '#core/messages/rows/hosting.ts'
import { isKeyFailure, wordKeyValue } from '#core/messages/rows/keys.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { carried, memberOf, type RefusalTable } from './refusals.ts'

const withRow = carried('rowId')

/** What rows cannot be called and cannot hold, when somebody edits them in a table. */
export const ROW_REFUSALS: RefusalTable<
  | 'compositeKeyRepairUnavailable'
  | 'dependencyDependsOnHost'
  | 'directSourceIdentityMismatch'
  | 'missingId'
  | 'ownerRowIdWriteRefused'
  | 'pasteRenameRowAssignedTwice'
  | 'rowIdChangedElsewhere'
  | 'rowIdFollowsKey'
  | 'rowIdTaken'
  | 'rowKeyValueInvalid'
  | 'rowPackageMissing'
  | 'singleEntryFixedId'
  | 'writeCreatesRowConflict'
  | 'writeRefusedByDeploy'
> = {
  compositeKeyRepairUnavailable: ['chooseKey'],
  dependencyDependsOnHost: (error, names) =>
    formatHostUnavailable(
      { kind: 'dependencyDependsOnHost', packageId: packageOf(error, 'dependencyPackageId') },
      names,
    ),
  directSourceIdentityMismatch: (_, names) => formatHostUnavailable({ kind: 'sourceMismatch' }, names),
  missingId: ['enterValue'],
  ownerRowIdWriteRefused: ['addOwnRow'],
  pasteRenameRowAssignedTwice: ['validation:refusal.duplicateInstanceReassignment', 'giveOwnIds'],
  rowIdChangedElsewhere: ['enterOtherValue', carried('rowId', { package: 'packageName' })],
  rowIdFollowsKey: ['changeKeyValues'],
  rowIdTaken: ['enterOtherValue', withRow],
  rowKeyValueInvalid(error, names) {
    const failure = memberOf(error, 'failure')
    if (isKeyFailure(failure)) return wordKeyValue(failure, names)
    return {
      fact: names.t('validation:refusal.rowKeyValueInvalid'),
      remedy: names.t('validation:remedy.enterOtherValue'),
    }
  },
  rowPackageMissing: (error, names) =>
    formatHostUnavailable({ kind: 'rowPackageMissing', packageId: packageOf(error, 'rowPackageId') }, names),
  singleEntryFixedId: ['useId', carried({ id: 'rowId' })],
  writeCreatesRowConflict: ['useOriginalElsewhere', carried('rowId', 'packageNames')],
  writeRefusedByDeploy(error, names) {
    const finding = memberOf(error, 'finding')
    if (isCellCause(finding)) return wordCause(finding, names)
    return { fact: names.t('validation:refusal.writeRefusedByDeploy'), remedy: names.t('validation:remedy.clearValue') }
  },
}

const packageOf = (error: TypedValidationError, name: string): PackageId =>
  PackageId.trusted(String(memberOf(error, name)))
