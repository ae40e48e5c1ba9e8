import { type RowWriteRefusal, refusedRow } from '#core/editing/grid/row-refusals.ts'
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { composeCanonicalRows } from '#core/rows/composition/row-composition.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'

type IdsOfType = {
  readonly project: Project
  readonly packageId: PackageId
  readonly type: PackageTypeKey
}

type IdCheck = (
  id: DomainTypeInstanceId,
  /** A row of the package leaves the id and takes along what packages change in it. */
  options?: { readonly isLeft?: boolean },
) => TypedValidationError | undefined

/**
 * Why a row of the package cannot get an id, as far as other packages are concerned. Rows of packages that build on
 * this one count too: they would replace the row, and references to both would mean one. An id on which packages
 * disagree is free: a row of one's own is the way to settle that.
 */
export function hostDependencyRowCollisionError({ project, packageId, type }: IdsOfType): IdCheck {
  const { facts } = project.dependencyGraph
  const others = facts.readersOf(type.packageId).flatMap((otherId) => {
    const pkg = project.getPackage(otherId)
    if (pkg === undefined) return []
    const rows = otherId === packageId ? undefined : pkg.authoredInstances.getByType(type)
    const changes = pkg.overlayInstances.getByType(type)
    return (rows?.isEmpty ?? true) && changes.isEmpty ? [] : [{ pkg, rows, changes }]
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
  return (id, { isLeft = false } = {}) => {
    const holder = others.find(({ rows }) => rows !== undefined && authoredRowsById(rows).has(id))
    const changer = isLeft ? undefined : others.find(({ changes }) => changes.has(id))
    const refusal: RowWriteRefusal | undefined = holder
      ? { kind: 'rowIdTaken', type, rowId: id }
      : changer
        ? { kind: 'rowIdChangedElsewhere', rowId: id, ...changer.pkg.toRef() }
        : undefined
    return refusal === undefined || isDisputed(id) ? undefined : refusedRow(refusal)
  }
}

/** The same, for a new row of the package beside those that it has. */
export function takenIdError(ids: IdsOfType): IdCheck {
  const { project, packageId, type } = ids
  const rows = project.getPackage(packageId)?.authoredInstances.getByType(type)
  const collisionError = hostDependencyRowCollisionError(ids)
  return (id) =>
    rows !== undefined && authoredRowsById(rows).has(id)
      ? refusedRow({ kind: 'rowIdTaken', type, rowId: id })
      : collisionError(id)
}
