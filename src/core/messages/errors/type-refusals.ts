import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { carried, memberOf, otherPackage, type RefusalTable } from './refusals.ts'

const nameInOtherPackage = (error: TypedValidationError, names: FindingNames) => ({
  ...carried('name', 'suggestion')(error),
  ...otherPackage(error, names),
})

/** What types and their properties cannot become. */
export const TYPE_REFUSALS: RefusalTable<
  | 'delegatedActionInput'
  | 'domainType'
  | 'inheritedPropertyReplaced'
  | 'invalidDelegatedActionField'
  | 'invalidSortKey'
  | 'propertyName'
  | 'renameInheritedPropertyNotInherited'
  | 'singleEntryMultipleRows'
  | 'singleEntryRowReadOnly'
> = {
  'delegatedActionInput.invalidValue': ['enterOtherValue'],
  'domainType.actionTransformsInvalid': ['chooseOtherTransform'],
  'domainType.actionTransformsRequireOverlay': ['removeTransform'],
  'domainType.inheritedActionKept': ['changeItsValues'],
  'domainType.renameBlockedByName': ['useName', nameInOtherPackage],
  'domainType.renameBlockedByReadOnly': ['changeLabel', otherPackage],
  inheritedPropertyReplaced: ['useName', carried('propertyName', 'suggestion')],
  'invalidDelegatedActionField.resourceId': [
    'validation:refusal.zuqFieldMount.mountedResourceInvalid',
    'chooseResource',
  ],
  invalidSortKey: [
    'chooseOtherProperty',
    (error) => ({
      ...carried('propertyName')(error),
      context: memberOf(error, 'reason') === 'notRequired' ? 'notRequired' : undefined,
    }),
  ],
  'propertyName.readInReadOnly': ['changeLabel', otherPackage],
  'propertyName.replacedInReadOnly': ['changeLabel', otherPackage],
  'propertyName.usedByExtension': ['useName', nameInOtherPackage],
  renameInheritedPropertyNotInherited: ['chooseOtherProperty'],
  singleEntryMultipleRows: ['keepOneRow', carried('rowCount')],
  singleEntryRowReadOnly: ['useOtherVersion', otherPackage],
}
