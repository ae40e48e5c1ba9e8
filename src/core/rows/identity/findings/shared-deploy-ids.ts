/*
 * Finds which rows of a package would be sent under an id that rows of other packages would be
 * sent under too. It takes the collisions from the selection of rows to deploy, splits off those
 * of other packages by id, and looks up the package's own rows among them.
 */
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { sentDeployRows } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import type { NamedTypeKey } from '#core/rows/identity/instance-type-resolution.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'

type RowsOfPackage = { readonly rowPackage: PackageRef; readonly rows: readonly DomainTypeInstanceId[] }

/** A row and those of other packages that would be sent under one id. */
export type SharedDeployId = {
  readonly row: DomainTypeInstanceId
  readonly id: DomainTypeInstanceId
  readonly sharedWith: readonly RowsOfPackage[]
}

/** By the key of the package's row. Nothing while the type has no settled ids. */
export function deployIdsSharedAcrossPackages(
  project: Project,
  pkg: Package,
  type: NamedTypeKey,
): ReadonlyMap<AuthoredValueRowKey, SharedDeployId> {
  const selection = sentDeployRows(requirePackageRevision(project, pkg), type)
  // With an empty map a drifted row counts as unshared and gets its ordinary repair step.
  if (selection.kind !== 'selected') return new Map()
  const collisions = selection.identityIssues.flatMap(({ issue, authorPackageId }) =>
    issue.kind === 'deployIdCollision' ? [{ ...issue, authorPackageId }] : [],
  )
  // Keyed by the id to be sent, not the stored one, as rows with different stored ids can collide.
  const others = Map.groupBy(
    collisions.filter(({ authorPackageId }) => authorPackageId !== pkg.id),
    ({ deployId }) => deployId,
  )
  return new Map(
    collisions.flatMap(({ authorPackageId, deployId: id, instanceId: row, rowKey }) => {
      const sharing = authorPackageId === pkg.id ? others.get(id) : undefined
      // Drops rows of other packages, and collisions that stay within this package.
      if (sharing === undefined) return []
      const sharedWith = Array.from(
        Map.groupBy(sharing, (other) => other.authorPackageId),
        ([packageId, rows]): RowsOfPackage => ({
          rowPackage: project.packageRef(packageId),
          rows: rows.map(({ instanceId }) => instanceId),
        }),
      )
      // If `sword` here and `knife` in `event` both become `blade`, the entry of `sword` has the
      // id `blade` and lists `knife` under `event`.
      return [[rowKey, { row, id, sharedWith }] as const]
    }),
  )
}
