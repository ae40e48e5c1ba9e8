import type { RefusalFacts } from '#codegen/emit/run/refusals.ts'
import { wordAssetValue } from '#core/messages/domain-type/type-issues.ts'
import { CONTRADICTION } from '#core/messages/errors/deploy-refusals.ts'
import { carried, memberOf, type RefusalTable } from '#core/messages/errors/refusals.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { validateFileName } from '#core/values/names/file-name.ts'
import { PackageId } from '#core/values/names/identifiers.ts'

type StorageReason = RefusalFacts['codegen.assetDeliveryInlineUnsupported']['reason']

const isStorageReason = (reason: unknown): reason is StorageReason =>
  typeof reason === 'object' && reason !== null && 'kind' in reason

const TYPE = { type: 'typeName' }
const FILE = { file: 'fileName' }

const inLine = (error: TypedValidationError) => {
  const line = memberOf(error, 'line')
  return typeof line === 'number' ? { context: 'line', line } : {}
}

const isDevice = (word: unknown): boolean => validateFileName(String(word)).kind === 'failure'

const packageOf = (error: TypedValidationError, names: FindingNames): string =>
  names.package({ packageId: String(memberOf(error, 'packageId')) })

const COLLISIONS: Readonly<Record<string, 'renameList' | 'renameTemplateFile'>> = {
  list: 'renameList',
  template: 'renameTemplateFile',
}

/** Why no C# is generated. */
export const GENERATION_REFUSALS: RefusalTable<'codegen'> = {
  'codegen.invalidNamespacePrefix': [
    (error) => (memberOf(error, 'word') === undefined ? 'enterNamespace' : 'enterOtherName'),
    (error) =>
      memberOf(error, 'word') === undefined
        ? carried({ namespace: 'namespacePrefix' })(error)
        : { context: 'word', ...carried('word')(error) },
  ],
  'codegen.dependencyClosureIncomplete': [
    'addPackageOrDeleteDependency',
    (error, names) => ({ package: names.package({ packageId: String(memberOf(error, 'dependencyId')) }) }),
  ],
  'codegen.reservedName': [
    'enterOtherName',
    (error) => ({ ...(isDevice(memberOf(error, 'word')) && { context: 'device' }), ...carried('word')(error) }),
  ],
  'codegen.definitionFaulty': ['correctOthers'],
  'codegen.fileCollision': [
    (error) => COLLISIONS[String(memberOf(error, 'of'))] ?? 'renameOne',
    (error) => ({
      ...(memberOf(error, 'of') !== undefined && { context: String(memberOf(error, 'of')) }),
      ...carried(FILE)(error),
    }),
  ],
  'codegen.failedUnexpectedly': ['tellProgrammers', carried('message')],

  'codegen.typeCompositionDisabled': CONTRADICTION,
  'codegen.compositeKeyMemberUnresolvable': ['correctKey', carried(TYPE)],
  'codegen.delegatedActionBlocked': ['correctType', carried(TYPE, { actions: 'methodNames' })],
  'codegen.listNotRestorable': ['fillOtherwise', carried(TYPE, { fields: 'fieldNames' })],
  'codegen.parentScopeUnavailable': [
    (error) => (memberOf(error, 'cause') === 'parentKeyIsNoId' ? 'bindKeyToId' : 'chooseOtherParent'),
    (error, names) => ({
      ...carried(TYPE)(error),
      context: String(memberOf(error, 'cause')),
      resource: names.resourceRef(
        String(memberOf(error, 'resourceKey')),
        PackageId.trusted(String(memberOf(error, 'packageId'))),
      ),
    }),
  ],

  'codegen.propertyWrittenTwice': ['keepOne', carried({ property: 'propertyName' })],

  'codegen.rowCompositionConflict': ['keepOneVersion', carried({ domainTypeName: 'typeName' })],
  'codegen.rowCompositionUnresolved': ['checkDependencies', carried({ domainTypeName: 'typeName' })],
  'codegen.assetDeliveryInlineUnsupported': (error, names) => {
    const reason = memberOf(error, 'reason')
    return isStorageReason(reason) ? wordAssetValue(reason, names) : { fact: error.code }
  },
  'codegen.assetDeliveryInlineValueUnreadable': [
    'correctType',
    (error, names) => ({ ...carried(TYPE)(error), package: packageOf(error, names) }),
  ],
  'codegen.assetDeliveryValueInvalid': [
    (error) => (memberOf(error, 'isOfType') === true ? 'chooseOtherType' : 'enterOtherValue'),
    carried(TYPE, { property: 'propertyName', rows: 'rowIds' }),
  ],
  'codegen.assetMemberNameConflict': ['enterOtherName', carried({ name: 'memberName' })],
  'codegen.assetFileNameConflict': ['renameOne', carried(FILE, { rows: 'rowIds' })],

  'codegen.codeTemplateRenderFailed': [
    'correctTemplate',
    (error) => ({ ...carried(FILE, 'message')(error), ...inLine(error) }),
  ],
  'codegen.csharpSyntaxUnreadable': ['correctTemplate', (error) => ({ ...carried(FILE)(error), ...inLine(error) })],

  'codegen.uiComponent.brokenReference': ['correctComponent', carried({ component: 'className' })],
  'codegen.uiComponent.unwrittenRead': ['fillOrRemoveItem', carried(TYPE, { property: 'propertyName' })],
}
