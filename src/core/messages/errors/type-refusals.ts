import { carried, memberOf, otherPackage, type RefusalTable } from './refusals.ts'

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
