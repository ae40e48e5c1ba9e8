import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UnresolvedRowTypeKind } from '#core/rows/identity/instance-type-resolution.ts'
import { type KeyReferenceResolver, recomposeInstanceIds } from '#core/rows/identity/keys/composite-key-id.ts'
import { validateCompositeKeyResolvability } from '#core/rows/identity/keys/composite-key-resolvability.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { AnalyzedRow, FixedSingleEntry } from './identity-analysis.ts'

/** Why the ids of a type's rows cannot be computed anew. */
export type RecomputeRefusal = {
  /** The key refers to what cannot be resolved. */
  readonly keyUnresolvable: boolean
  readonly uncomposedRows: readonly DomainTypeInstanceId[]
  /** New ids that several rows would get, with the present ones. */
  readonly collisions: readonly { readonly id: DomainTypeInstanceId; readonly rows: readonly DomainTypeInstanceId[] }[]
}

/** What decides how the ids of a type's rows in one package can be mended. */
export type InstanceIdentityRepairFacts = {
  readonly idFromCompositeKey: boolean
  readonly singleEntry?: FixedSingleEntry & { readonly fixedIdRowExists: boolean }
  readonly rowPackageEditable: boolean
  readonly rowPackage: PackageRef
  readonly rowPackageDefinesType: boolean
  readonly recomputeRefusal?: RecomputeRefusal
  readonly typeUnresolved?: UnresolvedRowTypeKind
}

type RowsToRepair = {
  readonly project: Project
  readonly pkg: Package
  /** Of the rows. */
  readonly type: PackageTypeKey
  /** Absent when the package cannot read the type. */
  readonly target?: TypeResolution | undefined
  readonly typeUnresolved?: UnresolvedRowTypeKind | undefined
  readonly fixedSingleEntry?: FixedSingleEntry | undefined
  /** All rows of the type in the package. */
  readonly instances: Iterable<AuthoredDomainInstance>
  readonly refResolver: KeyReferenceResolver
  readonly rowIssues: readonly Pick<AnalyzedRow, 'issues'>[]
}

export function instanceIdentityRepairFacts(rows: RowsToRepair): InstanceIdentityRepairFacts {
  const { pkg, type, target, typeUnresolved, fixedSingleEntry } = rows
  const recomputeRefusal = recomputeRefusalOf(rows)
  return {
    idFromCompositeKey: target?.resolved.identity.compositeKey !== undefined,
    ...(fixedSingleEntry && {
      singleEntry: {
        fixedId: fixedSingleEntry.fixedId,
        fixedIdRowExists: Array.from(rows.instances).some(({ id }) => id === fixedSingleEntry.fixedId),
      },
    }),
    rowPackageEditable: pkg.isEditable,
    rowPackage: pkg.toRef(),
    rowPackageDefinesType: type.packageId === pkg.id,
    ...(recomputeRefusal && { recomputeRefusal }),
    ...(typeUnresolved && { typeUnresolved }),
  }
}

/** Nothing when the ids can be computed anew, and when nobody would do so from this package. */
function recomputeRefusalOf({
  project,
  pkg,
  type,
  target,
  instances,
  refResolver,
  rowIssues,
}: RowsToRepair): RecomputeRefusal | undefined {
  const hasDrift = rowIssues.some(({ issues }) => issues.some(({ kind }) => kind === 'compositeKeyIdDrift'))
  if (!hasDrift || type.packageId !== pkg.id || target === undefined) return undefined
  const { resolved } = target
  const compositeKey =
    resolved.identity.compositeKey ?? invariantViolation('composite key id drift on a type without a key')
  const lookup = requirePackageRevision(project, pkg).createRefTargetIdentityLookup()
  const keyUnresolvable = validateCompositeKeyResolvability({ target, lookup }).length > 0
  const recomposed = recomposeInstanceIds(resolved, compositeKey, instances, refResolver)
  if (recomposed.kind === 'success') {
    return keyUnresolvable ? { keyUnresolvable, uncomposedRows: [], collisions: [] } : undefined
  }
  const { uncomposed, collisions } = recomposed.error
  return {
    keyUnresolvable,
    uncomposedRows: uncomposed,
    collisions: Array.from(collisions, ([id, rows]) => ({ id, rows })),
  }
}
