import type { Package } from '#core/model/packages/package.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { isSameData } from '#core/values/json/static-value.ts'
import { PackageId } from '#core/values/names/identifiers.ts'

/**
 * The package that a project already has for an equal snapshot. All that was computed for it is remembered by its
 * identity, so that a changed row elsewhere should not replace it.
 */
export const keptPackages =
  (present: Project | undefined) =>
  (snapshot: unknown): Package | undefined => {
    if (present === undefined || !isPlainObject(snapshot) || typeof snapshot.id !== 'string') return undefined
    const pkg = present.getPackage(PackageId.trusted(snapshot.id))
    return pkg !== undefined && isSameData(packageToSnapshotDto(pkg), snapshot) ? pkg : undefined
  }

/** The present project when the one that was read is made of the same packages. */
export function keptProject(present: Project | undefined, read: Project): Project {
  if (present === undefined || present.namespacePrefix !== read.namespacePrefix) return read
  const packages = read.packages.toArray()
  const before = present.packages.toArray()
  return packages.length === before.length && packages.every((pkg, index) => pkg === before[index]) ? present : read
}
