import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import type { Project } from './project.ts'

/** An action transform that a package may call. */
export type VisibleTransform = {
  readonly package: Package
  readonly transform: ActionTransform
  /** The same for the same transform of the same package only. */
  readonly identityKey: string
}

export type TransformResolution =
  | { readonly kind: 'resolved'; readonly target: VisibleTransform }
  | {
      readonly kind: 'failure'
      readonly reason: 'packageNotInDependencyClosure' | 'transformNotFoundInPackage'
    }

export type VisibleTransformLookup = {
  readonly resolveCrossPackageRef: (packageId: PackageId, transformId: ActionTransformId) => TransformResolution
}

/** Finds the transforms of a package and of all that it reaches. */
export function createVisibleTransformLookup(
  { packages, dependencyGraph }: Pick<Project, 'packages' | 'dependencyGraph'>,
  callingPackage: Package,
): VisibleTransformLookup {
  dependencyGraph.requireRegistered(callingPackage)
  return {
    resolveCrossPackageRef: (packageId, transformId) => {
      const isReached = dependencyGraph.closureIncludes(callingPackage, packageId)
      const owner = isReached ? packages.get(packageId) : undefined
      if (owner === undefined) return { kind: 'failure', reason: 'packageNotInDependencyClosure' }
      const transform = owner.actionTransforms.get(transformId)
      if (transform === undefined) return { kind: 'failure', reason: 'transformNotFoundInPackage' }
      return { kind: 'resolved', target: { package: owner, transform, identityKey: `${packageId}/${transformId}` } }
    },
  }
}
