import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { wordRowScope } from '#core/messages/rows/row-scopes.ts'
import { LOST_TRANSFORM, wordTransformCall } from '#core/messages/transforms/transform-errors.ts'
import { formatDiagnosticMountLabel } from '#core/messages/type-labels.ts'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import type { ArrayMembershipBlocker } from '#core/rows/binding-access/array-membership-adoption.ts'
import type {
  BindingValidationWarning,
  ExistencePropertyIssue,
  ParameterPlace,
  ParentProviderIssue,
  ResourceWarning,
  SourceStateWarning,
} from '#core/transforms/binding-checks/binding-warnings.ts'
import { wordIncompatibility } from './binding-errors.ts'
import { MISSING_PROPERTY, wordSource } from './sources.ts'

type UnresolvableSource = Extract<SourceStateWarning, { readonly code: 'bindingSourceUnresolvable' }>

const UNRESOLVABLE_SOURCES: WordingTable<'findings:source', UnresolvableSource, 'reason'> = {
  differentMountPath: ['chooseOtherPropertyOrRows'],
  refChainInvalid: ({ issue }, names) => wordSource(issue, names),
  parentProviderInvalid: ({ issue }, names) => wordSource(issue, names),
  parentMissing: ['chooseOtherProperty'],
  propertyMissing: MISSING_PROPERTY,
  mountPathUnresolvable: ['chooseOtherProperty'],
}

const wordUnresolvableSource = wordedBy(
  'findings:source',
  UNRESOLVABLE_SOURCES,
  ({ reason }: UnresolvableSource) => reason,
)

/** In a request the user is the player for whom the action runs, and only the backend knows who that is. */
const remedyOfEmpty = ({ parameterName, actionProperty }: ParameterPlace): 'enterPlayer' | 'fillIn' =>
  actionProperty !== undefined && parameterName === 'userId' ? 'enterPlayer' : 'fillIn'

const SOURCE_STATES: WordingTable<'findings:bindingValue', SourceStateWarning, 'code'> = {
  bindingSourceUnresolvable: wordUnresolvableSource,
  zuqFormatMismatch: ['chooseResourceOrName'],
  requiredValueNullInSampleRow: ['enterOrKeepApart', ({ row }) => ({ row })],
  timestampValueIncompatible: ['chooseOtherProperty', ({ row }) => ({ row })],
  emptyRequiredPropertyValue: [
    (state) => (state.row === undefined ? remedyOfEmpty(state) : 'enterOrKeepApart'),
    ({ row }) => (row === undefined ? { context: 'unnamed', placeholder: USER_ID_PLACEHOLDER } : { row }),
  ],
  transformNotFound: LOST_TRANSFORM,
}

const wordSourceState = wordedBy('findings:bindingValue', SOURCE_STATES, ({ code }: SourceStateWarning) => code)

const PARENTS: WordingTable<'findings:parentRows', ParentProviderIssue, 'reason'> = {
  mountPathRequired: ['chooseRowTypeOrValue'],
  parentResourceNotFound: ['findings:resourceTree.hierarchyOrphanParent', 'addElsewhere'],
  parentMissingMountPath: ['findings:source.bindingParentMissingMountPath', 'chooseOtherProperty'],
  parentNonLocalMountPath: ['findings:source.bindingParentNonLocalMountPath', 'chooseOtherProperty'],
  parentMountTypeMismatch: [
    'chooseOtherProperty',
    ({ actualType, expectedType }, { t }) => ({
      actual: formatDiagnosticMountLabel(t, actualType),
      expected: formatDiagnosticMountLabel(t, expectedType),
    }),
  ],
}

const wordParentRows = wordedBy('findings:parentRows', PARENTS, ({ reason }: ParentProviderIssue) => reason)

const MEMBERSHIPS: WordingTable<'findings:membership', ArrayMembershipBlocker, 'kind'> = {
  userModelMissing: ['updateVarn'],
  notRootModel: ['removeValue'],
  noLinkedMaster: ['chooseResource'],
  linkedMasterNotInPackage: ['chooseOtherResource', ({ packageName }) => ({ package: packageName })],
  targetTypeNotDeclared: [
    'removeValue',
    ({ targetTypeName, packageName }) => ({ type: targetTypeName, package: packageName }),
  ],
}

export const wordMembership = wordedBy('findings:membership', MEMBERSHIPS, ({ kind }: ArrayMembershipBlocker) => kind)

const EXISTENCE: WordingTable<'findings:existence', ExistencePropertyIssue, 'kind'> = {
  mountMissing: ['validation:refusal.userDataBinding.effectiveMountMissing', 'chooseRowType'],
  mountUnresolved: ['validation:refusal.userDataBinding.existenceMountUnresolved', 'chooseRowType'],
  propertyNotFound: ['chooseOtherProperty'],
  propertyNotBool: ['chooseOtherProperty', ({ propertyName }) => ({ property: propertyName })],
}

const wordExistence = wordedBy('findings:existence', EXISTENCE, ({ kind }: ExistencePropertyIssue) => kind)

const RESOURCES: WordingTable<'findings:resourceWarning', ResourceWarning, 'code'> = {
  mountPathUnresolved: ['validation:refusal.userDataBinding.existenceMountUnresolved', 'chooseRowType'],
  rowScopeUnresolvable: ({ issue }, names) => wordRowScope(issue, names),
  listedParents: [
    (listed) => ('propertyName' in listed ? 'referToOneParent' : 'addReference'),
    ({ parentType, ...listed }, { type }) => {
      const parent = type(parentType)
      if ('propertyName' in listed) return { parent, property: listed.propertyName }
      return { context: 'unrelated', parent, type: listed.listName ?? type(listed.rowType) }
    },
  ],
  arrayElementLocationMismatch: ['addElsewhere', ({ parentProperty }) => ({ field: parentProperty })],
  arrayElementParentPropertyUnresolved: ['addElsewhere', ({ parentProperty }) => ({ field: parentProperty })],
  zuqFieldMountIncompatible: ['chooseOtherResource', ({ zuqPropertyName }) => ({ field: zuqPropertyName })],
  resourceRefUnresolved: ['validation:refusal.zuqFieldMount.mountedResourceUnresolved', 'chooseOtherResource'],
  actionSchemaUnavailable: ['findings:binding.schemaUnresolved', 'updateVarn'],
  actionPropertyModelUnresolved: ['updateVarn', ({ modelName }) => ({ model: modelName })],
  bindingSourceUnresolvable: ({ issue }, names) => wordSource(issue, names),
  externalBindingContextUnavailable: (warning, names) => wordParentRows(warning, names),
  arrayMembershipUnadopted: ({ blocker }, names) => wordMembership(blocker, names),
  existencePropertyMayBeIncompatible: ({ cause }, names) => wordExistence(cause, names),
  resourceRefRequired: ['chooseResource'],
  resourceRefTargetServiceMismatch: [
    'chooseOtherResource',
    ({ targetService, actionService }) => ({ actual: targetService, expected: actionService }),
  ],
  resourceRefTargetLineageMismatch: [
    'chooseOtherResource',
    ({ targetModel, actionModel }) => ({ actual: targetModel, expected: actionModel }),
  ],
  resourceRefInvalidKeyBinding: ['chooseOtherKey', ({ keyName }) => ({ key: keyName })],
  resourceRefTargetModelNotInCatalog: [
    'findings:resourceWarning.actionPropertyModelUnresolved',
    'updateVarn',
    ({ targetModel }) => ({ model: targetModel }),
  ],
}

const wordResourceWarning = wordedBy('findings:resourceWarning', RESOURCES, ({ code }: ResourceWarning) => code)

const WARNINGS: WordingTable<'findings:bindingWarning', BindingValidationWarning, 'kind'> = {
  sourceStateWarning: wordSourceState,
  transformValidationWarning: ({ transformError }, names) => wordTransformCall(transformError, names),
  requiredPropertyMissing: [remedyOfEmpty, () => ({ placeholder: USER_ID_PLACEHOLDER })],
  requiredPropertySkipped: [remedyOfEmpty, () => ({ placeholder: USER_ID_PLACEHOLDER })],
  typeCompatibilityWarning: ({ reason }, names) => wordIncompatibility(reason, names),
  orphanActionProperty: ['removeAction'],
  fixedUser: ['enterPlayer', ({ user }) => ({ user, placeholder: USER_ID_PLACEHOLDER })],
  loaderConstructorLiteralIgnored: ['removeValue'],
  resourceWarning: wordResourceWarning,
  domainInstanceUnavailable: ['addRows'],
}

/** What is doubtful about the values of a resource's fields. */
export const wordBindingWarning: (warning: BindingValidationWarning, names: FindingNames) => FindingText = wordedBy(
  'findings:bindingWarning',
  WARNINGS,
  ({ kind }: BindingValidationWarning) => kind,
)
