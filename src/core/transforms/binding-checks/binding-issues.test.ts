/*
 * Tries which diagnostics of unresolvable sources become resource-level warnings when the keys of
 * mounts already reported are passed along.
 */
import { expect, test } from 'vitest'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { collectResourceLevelWarnings, type ResourceDiagnostic } from './binding-warnings.ts'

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
  // Only `price` carries the key in the set passed below, so it drops out. `name` has another key,
  // and `count` has no authored mount to match, so both stay, in the order they came in.
  const diagnostics = [at('price', 'told'), at('name', 'new'), broken]
  const warning = { kind: 'sourceStateWarning', code: 'bindingSourceUnresolvable' }
  // The mount path warning carries its site and `sourceKey`, the broken reference chain its whole
  // `issue`.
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
