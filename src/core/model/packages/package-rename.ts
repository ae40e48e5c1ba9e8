import type { DuplicateError } from '#core/values/errors/core-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { Package } from './package.ts'

/**
 * The package with a new id wherever it names the old one, itself included; the same package when it does not. Refused
 * when two of its entries would then claim the same.
 */
export function renamePackageId(pkg: Package, from: PackageId, to: PackageId): Result<Package, DuplicateError> {
  const renamed = Result.combine({
    dependencies: () => pkg.dependencies.renamePackageId(from, to),
    domainTypes: () => pkg.domainTypes.renamePackageId(from, to),
    authoredInstances: () => pkg.authoredInstances.renamePackageId(from, to),
    overlayInstances: () => pkg.overlayInstances.renamePackageId(from, to),
    uiComponents: () => pkg.uiComponents.renamePackageId(from, to),
  })
  return Result.map(renamed, (collections) =>
    pkg.withFields({
      ...collections,
      id: pkg.id === from ? to : pkg.id,
      masterDataResources: pkg.masterDataResources.renamePackageId(from, to),
      userDataResources: pkg.userDataResources.renamePackageId(from, to),
      actionTransforms: pkg.actionTransforms.renamePackageId(from, to),
    }),
  )
}
