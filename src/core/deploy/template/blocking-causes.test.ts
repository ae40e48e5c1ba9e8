import { expect, test } from 'vitest'
import type { MasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { CLAN, CLANS, DEPLOY_WARNINGS } from '#fixtures/deploy-warnings.ts'
import { type BlockingCause, blockingCausesOfDeployWarning } from './blocking-causes.ts'
import type { DeployTemplateWarningKind, SettingsBuildDetail } from './deploy-warnings.ts'

const { overlayOnOwnRow } = DEPLOY_WARNINGS
const instanceId = overlayOnOwnRow.rowId
const propertyId = DEPLOY_WARNINGS.actionPropertyTransformTargetMissing.targetPropertyId

const VERDICTS: Readonly<Record<DeployTemplateWarningKind, readonly [leftOut: string, ...BlockingCause[]]>> = {
  noServiceCatalog: ['all namespaces of a service', 'resourceDefinition'],
  noRootModel: ['all namespaces of a service', 'resourceDefinition'],
  unsupportedRootResource: ['a namespace', 'resourceDefinition'],
  parentOutsideNamespaces: ['a resource with all below it', 'resourceDefinition'],
  boundFieldInvalid: ['a value of a row', 'resourceDefinition'],
  namespaceNonStaticBindings: ['a namespace', 'resourceDefinition'],
  namespaceMissingName: ['a namespace', 'resourceDefinition'],
  namespaceExpansionFailed: ['a namespace whose type has no row', 'masterDataRows'],
  settingsBuildFailed: ['the master data of a namespace', 'masterDataRows'],
  masterDataBuildWarning: ['an element', 'resourceDefinition'],
  namespaceBuildWarning: ['fields of a namespace', 'resourceDefinition'],
  unsupportedNamespaceChildResource: ['a child resource', 'resourceDefinition'],
  namespaceChildNonStaticBindings: ['a child resource', 'resourceDefinition'],
  namespaceChildMissingName: ['a child resource', 'resourceDefinition'],
  instanceTypeUnresolved: ['rows', 'masterDataRows'],
  transformCallInvalid: ['what an argument says', 'resourceDefinition'],
  actionPropertyTransformTargetMissing: ['an action', 'resourceDefinition'],
  actionPropertyTransformInvalid: ['an action', 'resourceDefinition'],
  fixedValueUnknown: ['a value or an action', 'resourceDefinition'],
  namespaceWithoutMasterData: ['nothing that the project has'],
  overlayOnOwnRow: ['nothing'],
  overlayTargetsMissingRow: ['nothing'],
  overlayOnSuppressedRow: ['nothing'],
  inlineElementIdentityUnresolved: ['an element', 'masterDataRows'],
  inlineElementKeyDuplicate: ['an element', 'masterDataRows'],
  compositeKeyDeployIdInvalid: ['a row', 'masterDataRows'],
  compositeKeyDeployIdCollision: ['rows', 'masterDataRows'],
  compositeKeyStoredIdShadowed: ['the row that references mean', 'masterDataRows'],
  overlayOutsideDependencies: ['what a package changes in rows of others', 'masterDataRows'],
  storedValueUnread: ['what the value says', 'masterDataRows'],
  referenceTakenOver: ['the row that a reference means', 'masterDataRows'],
}

test.each(Object.values(DEPLOY_WARNINGS))('what $kind leaves out blocks the template', (warning) => {
  const [, ...causes] = VERDICTS[warning.kind]
  expect(blockingCausesOfDeployWarning(warning)).toEqual(causes)
})

test('a namespace that cannot be filled is repaired in its resource', () => {
  const reason = { kind: 'expansionFailed', blockers: [] } as const
  const warning = { kind: 'namespaceExpansionFailed', ...CLANS, reason } as const
  expect(blockingCausesOfDeployWarning(warning)).toEqual(['resourceDefinition'])
})

const structured = (error: MasterDataBuildError): SettingsBuildDetail => ({ kind: 'structured', error })
const ofRows = (code: ValidationCode): SettingsBuildDetail => ({
  kind: 'applicationError',
  error: typedValidationError({ code }),
})
const metadata = {
  kind: 'compositeKeyMetadataUnsupported',
  elementName: 'guildModels',
  ...CLANS,
  instanceId,
} as const

test.each<[string, SettingsBuildDetail, BlockingCause]>([
  ['a blocked build', structured({ kind: 'buildBlocked', blockers: [] }), 'resourceDefinition'],
  ['a model without metadata', structured({ ...metadata, reason: { kind: 'noMetadataField' } }), 'resourceDefinition'],
  ['a row without metadata', structured({ ...metadata, reason: { kind: 'instanceNotFound' } }), 'masterDataRows'],
  ['rows in conflict', ofRows('hostMapping.rowsConflicted'), 'masterDataRows'],
  ['a type in conflict', ofRows('hostMapping.typeCompositionDisabled'), 'resourceDefinition'],
  ['a list that is gone', ofRows('hostMapping.rowSourceUnresolved'), 'resourceDefinition'],
])('%s names what to repair', (_, detail, cause) => {
  expect(blockingCausesOfDeployWarning({ kind: 'settingsBuildFailed', ...CLANS, detail })).toEqual([cause])
})

const { resourceId } = CLANS
const ofRow = { resourceId, instanceId, parameterName: 'name' }
const unread = { kind: 'propertyNotFound', ...ofRow, propertyId, readCell: { kind: 'unknown' } } as const
const parameterName = BindingParameterPath.trusted('name')
const slot = { kind: 'perParameter', parameterName } as const
const ambiguous = {
  kind: 'ambiguousAncestorRef',
  direction: 'childRefToAncestor',
  elementName: 'roles',
  resourceId,
  childType: { kind: 'ordinary', domainType: CLAN },
  ancestorType: { kind: 'ordinary', domainType: CLAN },
  refCount: 2,
  refDeclaringPackageIds: [],
} as const
const request = { kind: 'actionRequestIssue', resourceId, elementName: 'quests' } as const
const word = { kind: 'valueNotListed', resourceId, instanceId, fieldPath: 'type', word: 'acton' } as const
const unsent: MasterDataBuildWarning = {
  kind: 'refValueTargetNotSent',
  ...ofRow,
  referenceRead: { kind: 'unknown' },
  propertyId,
  propertyName: PropertyName.trusted('clan'),
  refId: 'gone',
  targetType: CLAN,
  reason: { kind: 'missing' },
}

test.each<[string, MasterDataBuildWarning, ...BlockingCause[]]>([
  [
    'a row without a value',
    { ...unread, propertyName: PropertyName.trusted('title'), reason: 'valueMissing' },
    'masterDataRows',
  ],
  ['a property that is gone', { ...unread, reason: 'valueMissing' }, 'resourceDefinition'],
  [
    'a row of another type',
    { ...unread, reason: 'mountTypeMismatch', mountType: CLAN, instanceType: CLAN },
    'resourceDefinition',
  ],
  ['a field that is never sent', { ...unread, reason: 'userDataProperty', unsentField: true }],
  ['rows under every parent row', { ...ambiguous, scopeResolution: 'unresolved' }, 'masterDataRows'],
  ['rows under the right parent row', { ...ambiguous, scopeResolution: 'resolved' }],
  ['a reference to a row that is not sent', unsent],
  [
    'a reference that means one of two rows',
    { ...unsent, reason: { kind: 'ambiguous', matchCount: 2 } },
    'masterDataRows',
  ],
  [
    'a fixed value of another type',
    {
      kind: 'bindingSlotIssue',
      resourceId,
      cause: { ...slot, code: 'valueTypeMismatch', mismatch: { expected: 'array', actualType: 'string' } },
    },
    'resourceDefinition',
  ],
  [
    'a property of another type',
    {
      kind: 'bindingSlotIssue',
      resourceId,
      cause: { ...slot, code: 'bindingTypeIncompatible', incompatibility: { kind: 'zuqRequiresZuqMount' } },
    },
    'resourceDefinition',
  ],
  [
    'an unknown word that hides a value',
    { ...word, hiddenFields: [KvxPropertyName.trusted('name')] },
    'masterDataRows',
  ],
  ['an unknown word that hides nothing', { ...word, hiddenFields: [] }],
  ['a request without a field', { ...request, issue: { kind: 'requiredFieldMissing', path: [] } }, 'masterDataRows'],
  ['a request of an unknown action', { ...request, issue: { kind: 'unknownAction', path: [] } }],
])('%s', (_, report, ...causes) => {
  const warning = { kind: 'masterDataBuildWarning', ...CLANS, reports: [unsent, report, report] } as const
  expect(blockingCausesOfDeployWarning(warning)).toEqual(causes)
})
