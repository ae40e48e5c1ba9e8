/*
 * Walks the action transforms of the overlay types in a package, finds the transform that each
 * invocation targets, perhaps in another package, and compares the argument names with its
 * parameters. The result has one text per call that does not fit, and is empty if all do.
 */
import { argumentProblems } from '#cli/dsl/references/transform-parameters.ts'
import { transformParametersOf } from '#cli/dsl/surfaces/transform-signatures.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'

/** Calls in overlays whose arguments are not those that the transform takes in this project. */
export const overlayTransformArgumentProblems = (pkg: Package, project: Project): readonly string[] =>
  pkg.domainTypes.getOverlayTypes().flatMap(({ name, actionPropertyTransforms }) =>
    actionPropertyTransforms.toArray().flatMap(({ invocation: { target, arguments: args } }) => {
      if (target.kind === 'unselected') return []
      const { transformPackageId, transformId } = target
      const found = bindPackage(project, pkg).resolveCrossPackageRef(transformPackageId, transformId)
      // A target that cannot be resolved gives no text here: without a transform there are no
      // parameters to compare with.
      if (found.kind === 'failure') return []
      const { transform, package: owner } = found.target
      // Parameters are looked up from the package that owns the transform, not from that of the
      // overlay. Only names are handed over, so the values of arguments play no part.
      const problems = argumentProblems(
        args.map(({ parameterName }) => parameterName),
        transformParametersOf({ project, pkg: owner }, transform),
      )
      if (problems === undefined) return []
      const called = `${transformPackageId}'s ActionTransform "${transform.name}"`
      return [`${pkg.id}:${name} actionPropertyTransforms: ${called} ${problems}`]
    }),
  )
