import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { CompositeKeyFailure } from './composite-key-failure.ts'
import { type RecomposedInstance, recomposeInstanceIds } from './composite-key-id.ts'

/** Rows that share an id may part, so that a new id belongs to a row and never to an old id. */
export type CompositeKeyRename = { readonly rowKey: AuthoredValueRowKey; readonly newId: DomainTypeInstanceId }

/** `host` is the declaration whose key is recomputed. */
export type CompositeKeyRenameFailure =
  | { readonly kind: 'compositionFailure'; readonly host: PackageTypeKey; readonly failure: CompositeKeyFailure }
  | {
      readonly kind: 'idCollision'
      readonly host: PackageTypeKey
      /** The package whose row has the id already, or gets it too. */
      readonly rowPackageId: PackageId
      readonly id: DomainTypeInstanceId
    }

type KeyToRecompose = {
  readonly pkg: Package
  /** The type where it is introduced, under which its rows are stored. */
  readonly type: PackageTypeKey
  readonly host: PackageTypeKey
  readonly resolved: ResolvedType
  readonly compositeKey: readonly PropertyId[]
  readonly project: Project
}

/** New ids for the package's rows whose id no longer follows from their key. */
export function recomposePackageCompositeKeyRenames({
  pkg,
  type,
  host,
  resolved,
  compositeKey,
  project,
}: KeyToRecompose): Result<readonly CompositeKeyRename[], CompositeKeyRenameFailure> {
  const { resolveCanonicalId } = CompositeIdentityContext.forPackage(pkg, project, 'package')
  const rows = pkg.authoredInstances.getByType(type)
  const recomposed = recomposeInstanceIds(resolved, compositeKey, rows, resolveCanonicalId)
  if (recomposed.kind === 'failure') {
    const { first } = recomposed.error
    return Result.failure(
      first.kind === 'composition'
        ? { kind: 'compositionFailure', host, failure: first.failure }
        : { kind: 'idCollision', host, rowPackageId: pkg.id, id: first.id },
    )
  }
  const moved = recomposed.value.filter(({ instance, newId }) => newId !== instance.id)
  const taken = takenByOther(project, pkg, type, moved)
  if (taken !== undefined) return Result.failure({ kind: 'idCollision', host, ...taken })
  return Result.success(moved.map(({ instance, newId }) => ({ rowKey: instance.rowKey, newId })))
}

/** Two packages that write a row of one id write the same row: one of the two would be lost. */
function takenByOther(
  project: Project,
  pkg: Package,
  type: PackageTypeKey,
  moved: readonly RecomposedInstance[],
): { readonly rowPackageId: PackageId; readonly id: DomainTypeInstanceId } | undefined {
  const others = [...project].filter(({ id }) => id !== pkg.id)
  for (const { newId } of moved) {
    const holder = others.find(({ authoredInstances }) =>
      authoredRowsById(authoredInstances.getByType(type)).has(newId),
    )
    if (holder !== undefined) return { rowPackageId: holder.id, id: newId }
  }
  return undefined
}
