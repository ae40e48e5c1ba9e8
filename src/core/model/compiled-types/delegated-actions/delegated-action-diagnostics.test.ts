import { expect, test } from 'vitest'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { DelegatedActionMethodName } from '#core/model/domain-types/actions/delegated-action.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import {
  isSameInheritedDelegatedActionDiagnostic,
  parameterUnresolvableDiagnostic,
} from './delegated-action-diagnostics.ts'
import type { ParameterUnresolvableCause } from './delegated-action-parameters.ts'
import type { DelegatedActionUnresolvedReason } from './delegated-action-target.ts'

const action = { stableKey: 'buy', methodName: DelegatedActionMethodName.trusted('Buy') }

const causedBy = (cause: ParameterUnresolvableCause, parameterName = 'count') =>
  parameterUnresolvableDiagnostic(action, KvxActionParameterName.trusted(parameterName), cause)

const unresolved = (reason: DelegatedActionUnresolvedReason) => ({
  ...action,
  code: 'delegatedActionUnresolved' as const,
  targetActionKey: ActionKey.trusted('KvxShop:ItemModel:Buy'),
  reason,
})

const notList = { kind: 'listEntriesNotList', catalogType: 'int32' } as const
const missing = { kind: 'hostPropertyMissing', propertyId: PropertyId.trusted('prop_old') } as const
const resourceId = MasterDataResourceId.trusted('md_Items')

test.each([
  [{ ...missing, inListEntries: false }, 'delegatedActionParameterPropertyMissing'],
  [{ ...missing, inListEntries: true }, 'delegatedActionParameterUnsupportedForGeneration'],
  [{ kind: 'unknownParameterOverride' } as const, 'delegatedActionParameterOverrideUnknown'],
])('%o is told as %s', (cause, code) => {
  expect(causedBy(cause).code).toBe(code)
})

test.each([
  ['the same missing resource', unresolved({ kind: 'TargetRefNotFound', resourceId }), true],
  [
    'a mount, which each package sees for itself',
    unresolved({ kind: 'TargetNotMountingDomainType', resourceId }),
    false,
  ],
  ['a value that fits nowhere', causedBy(notList), true],
  ['a property that the host lacks', causedBy({ ...missing, inListEntries: true }), false],
])('an overlay repeats the problem of its source: %s', (_, diagnostic, expected) => {
  expect(isSameInheritedDelegatedActionDiagnostic(diagnostic, { ...diagnostic })).toBe(expected)
})
