import { expect, test } from 'vitest'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { bindingPathConflictError } from '#core/values/paths/binding-path-conflict.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { resolveActionRequestSchemaUncached } from './action-request-schema.ts'
import { isToleratedBindingError, type ParameterBindingError } from './binding-issues.ts'
import { collectResourceLevelWarnings, type ResourceDiagnostic } from './binding-warnings.ts'

const pathConflict = (code: 'MIXED_BINDING_CONFLICT' | 'ANCESTOR_DESCENDANT_BINDING_CONFLICT') =>
  bindingPathConflictError({ code, parameterName: 'prize', otherParameterName: 'prize.count' })
const decoded = (kind: string): ParameterBindingError => ({
  kind: 'perParameter',
  code: 'decodeElementTypeIncompatible',
  parameterName: 'prizes',
  cause: typedValidationError({
    code: 'userDataBinding.decodeTargetIncompatible',
    cause: { kind: 'decodeTarget', site: { kind } },
  }),
})

test.each<[string, ParameterBindingError, boolean]>([
  ['two bindings that write one object in different ways', pathConflict('MIXED_BINDING_CONFLICT'), true],
  ['a binding inside a bound value', pathConflict('ANCESTOR_DESCENDANT_BINDING_CONFLICT'), false],
  ['a property that a transform cannot decode', decoded('transformDecode'), true],
  ['a property that a list of models cannot fill', decoded('modelArrayDecode'), false],
])('%s: can the bindings be used?', (_, error, isTolerated) => {
  expect(isToleratedBindingError(error)).toBe(isTolerated)
})

test('a source that leads nowhere is told once, at its binding', () => {
  const at = (parameterName: string, sourceKey?: string): ResourceDiagnostic => ({
    code: 'bindingSourceUnresolvable',
    parameterName,
    issue: { kind: 'mountPathUnresolvable' },
    ...(sourceKey === undefined ? {} : { authoredMount: { sourceKey } }),
  })
  const broken: ResourceDiagnostic = {
    code: 'bindingSourceUnresolvable',
    parameterName: 'count',
    issue: { kind: 'refChainInvalid', hopIndex: 0, refPropertyId: PropertyId.trusted('prop_a'), reason: 'notRef' },
  }
  const diagnostics = [at('price', 'told'), at('name', 'new'), broken]
  const warning = { kind: 'sourceStateWarning', code: 'bindingSourceUnresolvable' }
  expect(collectResourceLevelWarnings(diagnostics, new Set(['told']))).toEqual([
    {
      ...warning,
      parameterName: 'name',
      reason: 'mountPathUnresolvable',
      bindingSite: 'modelBindings',
      sourceKey: 'new',
    },
    { ...warning, parameterName: 'count', reason: 'refChainInvalid', issue: broken.issue },
  ])
})

test.each([
  ['no name', 'nothing', { kind: 'failure', error: { code: 'unknownAction', actionName: 'nothing' } }],
  [
    'an action of another category',
    'KvxInventory:AcquireItemSetByUserId',
    { kind: 'failure', error: { code: 'actionCategoryMismatch', actualCategory: 'acquire' } },
  ],
  ['a fitting action', 'KvxInventory:ConsumeItemSetByUserId', { kind: 'success' }],
])('what a consume action takes, given %s', (_, name, expected) => {
  const schema = resolveActionRequestSchemaUncached(UnverifiedKvxActionName(name), 'consume', realCatalog)
  expect(schema).toMatchObject(expected)
})
