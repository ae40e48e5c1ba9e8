/*
 * Tells, for each reason that stops a deployment, which remedy to offer and which values of the
 * error its text needs. A row without a second entry passes no values. carried copies members
 * under their own names, or under a new one when given an object, as in type from domainTypeName.
 * Rows that need more compute it from the error, and sourceUnresolved also asks FindingNames for a
 * package name. The writerValueUnreadable row starts with a full message key and so shares the
 * text of viewUnreadable.
 */
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { WordingRow } from '#core/messages/findings/wording-table.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { carried, memberOf, namesIn, type RefusalTable } from './refusals.ts'

/** Of the packages that contradict each other, those that can be edited. */
const editableOf = (error: TypedValidationError): readonly string[] => {
  // With packages a and b of which b is read-only, the result is a, and CONTRADICTION offers
  // "agree". If both are read-only, the list is empty and it offers "useOtherVersions", since
  // nobody could edit either one.
  const readOnly = namesIn(error, 'readOnlyPackages')
  return namesIn(error, 'packageNames').filter((name) => !readOnly.includes(name))
}

/**
 * The error carries an id, so the name to show has to come from names.
 */
const sourcePackage = (error: TypedValidationError, names: FindingNames): string =>
  names.package({ packageId: String(memberOf(error, 'sourcePackageId')) })

/**
 * Shared by the two rows for unreadable declarations, whose common text needs the same values.
 */
const BROKEN_DECLARATION = carried('packageName', { type: 'domainTypeName' })

/** Packages declare one type in ways that do not go together. */
export const CONTRADICTION: WordingRow<TypedValidationError> = [
  (error) => (editableOf(error).length > 0 ? 'agree' : 'useOtherVersions'),
  (error) => ({ ...carried('domainTypeName', 'packageNames')(error), editable: editableOf(error) }),
]

/** What keeps a package from being sent. */
export const DEPLOY_REFUSALS: RefusalTable<'deployTemplate' | 'fkFanout' | 'hostMapping' | 'masterDataBuild'> = {
  'deployTemplate.childHasAction': ['removeAction', carried('namespaceName')],
  'deployTemplate.namespaceNameShared': ['giveOwnNames', carried('namespaceName')],
  'deployTemplate.resourceNameTaken': ['giveOwnNames', carried('resourceName')],

  'fkFanout.duplicateTemplate': ['removeOne', carried('arrayProperty')],
  'fkFanout.invalidProperty': ['chooseOtherProperty'],
  'fkFanout.manualSibling': ['removeOne', carried('arrayProperty')],
  'fkFanout.mountPathMismatch': ['chooseRowType'],
  'fkFanout.notArrayElement': ['moveIntoList'],
  'fkFanout.notRef': ['chooseOtherProperty'],
  'fkFanout.parentMismatch': ['chooseOtherProperty'],
  'fkFanout.parentNotLocal': ['addElsewhere'],

  'hostMapping.compositeKeyContested': ['keepOneVersion', carried('domainTypeName', 'packageNames')],
  'hostMapping.compositeRefDeclarationPackageMissing': ['addMissingPackage', carried('domainTypeName')],
  'hostMapping.compositeRefTarget': ['correctKey', carried('domainTypeName')],
  'hostMapping.resolverSourceNameAmbiguous': ['renameOne', carried('resolverSourceName')],
  'hostMapping.rowSourceUnresolved': ['chooseRowType'],
  'hostMapping.rowValueOutsideView': [
    'clearOrDeclare',
    carried('rowId', 'propertyName', { package: 'viewPackageName' }),
  ],
  'hostMapping.rowsConflicted': ['keepOneVersion', carried('domainTypeName')],
  'hostMapping.rowsUnresolved': ['checkDependencies', carried('domainTypeName')],
  'hostMapping.sourceUnresolved': [
    'restoreSource',
    (error, names) => ({ ...carried('domainTypeName')(error), package: sourcePackage(error, names) }),
  ],
  'hostMapping.typeCompositionDisabled': CONTRADICTION,
  'hostMapping.viewUnreadable': ['correctType', BROKEN_DECLARATION],
  'hostMapping.writerValueUnreadable': [
    'validation:refusal.hostMapping.viewUnreadable',
    'correctType',
    BROKEN_DECLARATION,
  ],

  'masterDataBuild.unmountedBindingUnsupported': ['chooseRowType', carried('parameterName')],
}
