import { type RowWriteRefusal, refusedRow } from '#core/editing/grid/row-refusals.ts'
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { composeCanonicalRows } from '#core/rows/composition/row-composition.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'

type IdsOfType = {
  readonly project: Project
  readonly packageId: PackageId
  readonly type: PackageTypeKey
  /** Whether an id is taken by what packages change in a row of it. They do so unless a row comes back. */
  readonly changesCount?: boolean
}

/**
 * Why a row of the package cannot get an id, as far as other packages are concerned. An id on which packages disagree
 * is free: a row of one's own is the way to settle that.
 */
export function hostDependencyRowCollisionError({
  project,
  packageId,
  type,
  changesCount = true,
}: IdsOfType): (id: DomainTypeInstanceId) => TypedValidationError | undefined {
  const { facts } = project.dependencyGraph
  const others = facts.readersOf(type.packageId).flatMap((otherId) => {
    const pkg = project.getPackage(otherId)
    if (pkg === undefined) return []
    const isDependency = otherId !== packageId && facts.closureIncludes(packageId, otherId)
    const rows = isDependency ? pkg.authoredInstances.getByType(type) : undefined
    const changes = pkg.overlayInstances.getByType(type)
    return (rows === undefined || rows.isEmpty) && changes.isEmpty ? [] : [{ pkg, rows, changes }]
  })
  const isDisputed = (id: DomainTypeInstanceId): boolean => {
    const rows = composeCanonicalRows({
      project,
      type,
      scope: { kind: 'closure', packageId },
      includeSuppressed: true,
    })
    return rows.kind === 'composed' && (rows.composition.evaluationOf(id)?.conflicts.length ?? 0) > 0
  }
  return (id) => {
    const holder = others.find(({ rows }) => rows !== undefined && authoredRowsById(rows).has(id))
    const changer = changesCount && others.find(({ changes }) => changes.has(id))
    const refusal: RowWriteRefusal | undefined = holder
      ? { kind: 'rowIdTaken', type, rowId: id }
      : changer
        ? { kind: 'rowIdChangedElsewhere', rowId: id, ...changer.pkg.toRef() }
        : undefined
    return refusal === undefined || isDisputed(id) ? undefined : refusedRow(refusal)
  }
}

/** The same, for a new row of the package beside those that stay. */
export function takenIdError({
  leaving = new Set(),
  ...ids
}: IdsOfType & { readonly leaving?: ReadonlySet<AuthoredValueRowKey> }): (
  id: DomainTypeInstanceId,
) => TypedValidationError | undefined {
  const { project, packageId, type } = ids
  const rows = project.getPackage(packageId)?.authoredInstances.getByType(type)
  const collisionError = hostDependencyRowCollisionError(ids)
  return (id) => {
    const holders = (rows && authoredRowsById(rows).get(id)) ?? []
    return holders.some(({ rowKey }) => !leaving.has(rowKey))
      ? refusedRow({ kind: 'rowIdTaken', type, rowId: id })
      : collisionError(id)
  }
}
