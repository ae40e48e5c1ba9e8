import type { Catalog } from '#core/catalog/catalog.ts'
import { reachedTypesOf, typesWithinReach } from '#core/deploy/rows/mapping/reached-rows.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { storedRowTypes } from '#core/validation/types/unsent-rows.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** A project before and after something is deleted from it. */
export type TriedDeletion = { readonly before: Project; readonly after: Project; readonly catalog: Catalog }

/** A package that is still there afterwards. */
export type RevisedPackage = { readonly before: ProjectPackage; readonly after: ProjectPackage }

export function revisedPackage({ before, after }: TriedDeletion, id: PackageId): RevisedPackage | undefined {
  const isKept = before.packages.has(id) && after.packages.has(id)
  return isKept ? { before: requirePackage(before, id), after: requirePackage(after, id) } : undefined
}

/**
 * The package of which something is deleted, those that build on it, then all others: what a package writes into rows
 * of another one may be what these need.
 */
export const concernedPackageIds = (before: Project, packageId: PackageId): readonly PackageId[] => [
  ...new Set([
    packageId,
    ...before.dependencyGraph.getTransitiveReverseDependents(packageId).map(({ id }) => id),
    ...before.packages.keys(),
  ]),
]

/** What was broken before is never blamed on the deletion. Most things hold, so that the state after it is asked first. */
export const isLost = ({ before, after }: RevisedPackage, holds: (bound: ProjectPackage) => boolean): boolean =>
  !holds(after) && holds(before)

/**
 * Types whose declarations or rows the deletion changes, by text key. Nothing can go wrong in a package that neither
 * loses anything nor has to do with these.
 */
export function changedTypesOf({ before, after }: TriedDeletion): ReadonlySet<string> {
  return new Set(
    before.packages.toArray().flatMap((pkg) => {
      const now = after.packages.get(pkg.id)
      if (now === pkg) return []
      const isSame = now?.dependencies === pkg.dependencies
      const declarations = pkg.domainTypes
        .toArray()
        .filter(({ id }) => !isSame || now.domainTypes.get(id) !== pkg.domainTypes.get(id))
      const written = storedRowTypes({ pkg }).filter(
        (type) =>
          !isSame ||
          now.authoredInstances.getByType(type) !== pkg.authoredInstances.getByType(type) ||
          now.overlayInstances.getByType(type) !== pkg.overlayInstances.getByType(type),
      )
      const declared = declarations.map(({ id }) => before.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: id }))
      return [...declared, ...written].map(PackageTypeKey.toKeyString)
    }),
  )
}

/** Whether anything in the package can follow from one of these types. */
export function hasToDoWith(bound: ProjectPackage, types: ReadonlySet<string>): boolean {
  const { project, pkg } = bound
  const isOneOf = (type: PackageTypeKey) => types.has(PackageTypeKey.toKeyString(type))
  const declared = pkg.domainTypes
    .toArray()
    .map(({ id }) => project.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: id }))
  const own = [...declared, ...storedRowTypes({ pkg })].map(PackageTypeKey.toKeyString)
  return typesWithinReach(project.structure, own).some(isOneOf) || reachedTypesOf(bound).some(isOneOf)
}
