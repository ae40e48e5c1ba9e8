import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { carried, memberOf, type RefusalTable } from './refusals.ts'

/** What types and their properties cannot become. */
export const TYPE_REFUSALS: RefusalTable<
  | 'delegatedActionInput'
  | 'domainType'
  | 'inheritedPropertyReplaced'
  | 'invalidDelegatedActionField'
  | 'invalidSortKey'
  | 'renameInheritedPropertyNotInherited'
  | 'singleEntryMultipleRows'
  | 'singleEntryRowReadOnly'
> = {
  'delegatedActionInput.invalidValue': ['enterOtherValue'],
  'domainType.actionTransformsInvalid': ['chooseOtherTransform'],
  'domainType.actionTransformsRequireOverlay': ['removeTransform'],
  'domainType.inheritedActionKept': ['changeItsValues'],
  'domainType.renameBlockedByName': [
    'useName',
    (error, names) => ({ ...carried('name', 'suggestion')(error), ...otherPackage(error, names) }),
  ],
  'domainType.renameBlockedByReadOnly': ['changeLabel', otherPackage],
  inheritedPropertyReplaced: ['useName', carried('propertyName', 'suggestion')],
  'invalidDelegatedActionField.resourceId': ['chooseResource'],
  invalidSortKey: [
    'chooseOtherProperty',
    (error) => ({
      ...carried('propertyName')(error),
      context: memberOf(error, 'reason') === 'notRequired' ? 'notRequired' : undefined,
    }),
  ],
  renameInheritedPropertyNotInherited: ['chooseOtherProperty'],
  singleEntryMultipleRows: ['keepOneRow', carried('rowCount')],
  singleEntryRowReadOnly: ['useOtherVersion', otherPackage],
}

function otherPackage(error: TypedValidationError, names: FindingNames) {
  const [packageId, packageName] = [memberOf(error, 'packageId'), memberOf(error, 'packageName')].map(String)
  return { package: names.package({ packageId: packageId ?? '', packageName: packageName ?? '' }) }
}
