import { transformsRunFor } from '#core/deploy/template/preparation/run-transforms.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { valueFaults } from '#core/validation/typed-values/value-faults.ts'

/** Words with which the transforms of a package's prices and rewards compare texts, and that nobody hands them. */
export function comparedWordFaults({ project, pkg, catalog }: DeployedPackage): readonly Fault[] {
  const byPackage = Map.groupBy(transformsRunFor(requirePackage(project, pkg.id)), ({ packageId }) => packageId)
  return Array.from(byPackage).flatMap(([packageId, transforms]) => {
    const run = new Set(transforms.map(({ transformId }) => transformId))
    return valueFaults({ bound: requirePackage(project, packageId), catalog }).filter(
      ({ family, subject, source }) =>
        family === 'fixedValue' &&
        source.kind === 'word' &&
        subject.kind === 'actionTransform' &&
        run.has(subject.actionTransformId),
    )
  })
}
