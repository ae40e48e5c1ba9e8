/*
 * Finds or creates, in one package, the type that extends a type mounted from a dependency. The
 * mount path is resolved first, then the declarations that the package has for the same root type
 * are looked up, and only without one is an overlay added. Either way the result carries the
 * package to store and the id and name to use.
 */
import { extensionIdOf, withNewOverlay } from '#core/editing/domain-type/commands/new-overlay.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { DependencyMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

type MountedExtension = {
  readonly typeId: DomainTypeId
  readonly typeName: DomainTypeName
  /** The package had none yet. */
  readonly isNew: boolean
}

/**
 * Rows of a type of another package are only sent through an extension of this one. Gives the one that the package has,
 * else makes it.
 */
export const extendMountedType =
  (mountPath: DependencyMountPath): PackageCommand<MountedExtension, ApplicationError> =>
  ({ pkg, project }) => {
    const bound = requirePackageRevision(project, pkg)
    const found = bound.resolveDependencyMount(mountPath)
    const root = bound.resolveMountPathToTypeResolution(mountPath)?.resolution.canonicalType
    // Both are needed below: the root to look for an extension, the match as the source of a new
    // one.
    if (found.kind !== 'resolved' || root === undefined) {
      return Result.failure(ApplicationError.notFound('DomainType', mountPath.typeId))
    }
    // If the package has several, the first one counts.
    const [existing] = bound.project.typeIndex.declarationsOfRoot(bound.pkg, root)
    if (existing !== undefined) {
      // The package is handed back as it came, so this edit changes nothing.
      return Result.success({ edit: pkg, result: { typeId: existing.id, typeName: existing.name, isNew: false } })
    }
    const { pkg: owner, domainType } = found.match
    const source = { packageId: owner.id, domainTypeId: domainType.id }
    // Derived from the package and the source alone, so that two edits made apart arrive at the
    // same id.
    const id = extensionIdOf(pkg.id, source)
    return Result.map(withNewOverlay(project, pkg, { id, source }), (added) => ({
      edit: added.pkg,
      result: {
        typeId: id,
        typeName: added.pkg.domainTypes.get(id)?.name ?? domainType.name,
        isNew: true,
      },
    }))
  }
