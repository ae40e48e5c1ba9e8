import { isDecidingValue } from '#core/deploy/template/preflight/unknown-values.ts'
import { unknownValuesOf } from '#core/rows/checks/unknown-values.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** Conditions and calls that name rows, choices or properties which do not exist: errors where the game gets less by it. */
export function valueFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { project, pkg } = bound
  const values = unknownValuesOf(pkg.id, project)
  if (values.length === 0) return NO_FAULTS
  const inputs = [project.structure, catalog]
  return cachedComputeWeakChain(faultsOfPackages, inputs, `${pkg.id}/${JSON.stringify(values)}`, () =>
    values.map((source) => ({
      family: 'fixedValue',
      subject: source.subject,
      tier: isDecidingValue(source, { project, catalog }) ? 'error' : 'warning',
      source,
    })),
  )
}
