import { isCellCause, wordCause } from '#core/messages/rows/cells.ts'
import { isKeyFailure, wordKeyValue } from '#core/messages/rows/keys.ts'
import { carried, memberOf, type RefusalTable } from './refusals.ts'

const withRow = carried('rowId')

/** What rows cannot be called and cannot hold, when somebody edits them in a table. */
export const ROW_REFUSALS: RefusalTable<
  | 'compositeKeyRepairUnavailable'
  | 'missingId'
  | 'ownerRowIdWriteRefused'
  | 'pasteRenameRowAssignedTwice'
  | 'rowIdChangedElsewhere'
  | 'rowIdFollowsKey'
  | 'rowIdTaken'
  | 'rowKeyValueInvalid'
  | 'singleEntryFixedId'
  | 'writeCreatesRowConflict'
  | 'writeRefusedByDeploy'
> = {
  compositeKeyRepairUnavailable: ['chooseKey'],
  missingId: ['enterValue'],
  ownerRowIdWriteRefused: ['addOwnRow'],
  pasteRenameRowAssignedTwice: ['giveOwnIds'],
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
  singleEntryFixedId: ['useId', carried({ id: 'rowId' })],
  writeCreatesRowConflict: ['enterOtherValue', carried('rowId', 'packageNames')],
  writeRefusedByDeploy(error, names) {
    const finding = memberOf(error, 'finding')
    if (isCellCause(finding)) return wordCause(finding, names)
    return { fact: names.t('validation:refusal.writeRefusedByDeploy'), remedy: names.t('validation:remedy.clearValue') }
  },
}
