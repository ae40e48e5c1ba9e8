import { expect, test } from 'vitest'
import { restoreRuntimeBinding } from '#core/model/bindings/restore-binding.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS } from '#fixtures/stored-bindings.ts'
import { MasterDataBindingExecution } from './binding-execution.ts'

test.each([
  ['static', 'execute', 'execute'],
  ['placeholder', 'execute', 'execute'],
  ['resourceKey', 'defer', 'defer'],
  ['skip', 'omit', 'omit'],
  ['domainProperty', 'execute', 'unmountedBindingUnsupported'],
  ['expression', 'execute', 'unmountedBindingUnsupported'],
  ['domainProperties', 'unsupportedMasterDataBindingKind', 'unsupportedMasterDataBindingKind'],
] as const)('a binding of the kind "%s" has its place in the build', (bindingKind, mounted, unmounted) => {
  const binding = Result.unwrap(restoreRuntimeBinding(STORED_BINDINGS[bindingKind]))
  const outcome = (state: 'mounted' | 'unmounted') => {
    const execution = MasterDataBindingExecution.classify(binding, state)
    return execution.kind === 'refused' ? execution.refusal.kind : execution.kind
  }
  expect([outcome('mounted'), outcome('unmounted')]).toEqual([mounted, unmounted])
})
