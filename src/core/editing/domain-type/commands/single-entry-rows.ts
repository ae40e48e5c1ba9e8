import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type RowMoves, withRenamedInstances } from '#core/rows/composition/id-changes/renamed-instances.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** What became of the only row of a type, in all packages that write it. */
export type SingleEntryRowMoves = Omit<RowMoves, 'project'>

type SingleEntry = {
  readonly project: Project
  /** The type at the root. */
  readonly type: PackageTypeKey
  /** Only then several rows are refused; a type that has them already tells so by its findings. */
  readonly isNew: boolean
}

/** Gives the only row of a type the id that follows from the type's name, wherever it is written. */
export function withSingleEntryRow({
  project,
  type,
  isNew,
}: SingleEntry): Result<{ readonly project: Project; readonly rowMoves?: SingleEntryRowMoves }, ApplicationError> {
  const { singleEntry } = project.typeIndex.typeIdentity(type)
  if (singleEntry.kind !== 'singleEntry') return Result.success({ project })
  const written = Array.from(project, ({ id, authoredInstances }) => ({
    packageId: id,
    rows: authoredInstances.getByType(type).toArray(),
  })).filter(({ rows }) => rows.length > 0)
  // A row that another package replaces is stored twice.
  const ids = new Set(written.flatMap(({ rows }) => rows.map(({ id }) => id)))
  if (ids.size > 1) {
    return isNew ? Result.failure(multipleRows(type, ids.size)) : Result.success({ project })
  }
  if (ids.size === 0 || ids.has(singleEntry.fixedId)) return Result.success({ project })
  let moved = project
  const moves: RowMoves[] = []
  for (const { packageId, rows } of written) {
    const pkg = moved.getPackage(packageId)
    if (!pkg?.isEditable) return Result.failure(readOnlyRow(project, packageId))
    const renames = rows.map(({ rowKey }) => ({ rowKey, newId: singleEntry.fixedId }))
    const renamed = withRenamedInstances(moved, pkg, renames)
    if (renamed.kind === 'failure') return Result.failure(toApplicationError(renamed.error))
    const left = renamed.value.unfollowed.find(({ reason }) => reason === 'packageReadOnly')
    if (left !== undefined) return Result.failure(readOnlyRow(project, left.packageId))
    moved = renamed.value.project
    moves.push(renamed.value)
  }
  return Result.success({
    project: moved,
    rowMoves: {
      moved: moves.flatMap((move) => move.moved),
      effects: moves.flatMap(({ effects }) => effects),
      // What two packages share follows as soon as both have moved.
      unfollowed: moves.flatMap(({ unfollowed }) => unfollowed.filter(({ reason }) => reason !== 'idShared')),
      dangling: moves.flatMap(({ dangling }) => dangling),
    },
  })
}

const multipleRows = (type: PackageTypeKey, rowCount: number): ApplicationError =>
  typedValidationError({
    field: 'singleEntry',
    code: 'singleEntryMultipleRows',
    cause: { kind: 'singleEntryMultipleRows', type, rowCount },
  })

const readOnlyRow = (project: Project, packageId: PackageId): ApplicationError =>
  ApplicationErrorMapping.typedValidation('singleEntry', 'singleEntryRowReadOnly', { ...project.packageRef(packageId) })
