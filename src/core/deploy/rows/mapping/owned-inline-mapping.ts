import type { OwnedInlineMapping } from '#core/deploy/rows/deploy-row-types.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { DomainTypeError } from '#core/model/domain-types/domain-type-error.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type NamedRowConflict, namedRowCompositionConflict } from '#core/rows/composition/named-row-conflicts.ts'
import { composeOwnedInlineRows, type UnresolvedInlineRowsReason } from '#core/rows/identity/owned-inline-rows.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { InlineElementMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

/** Why the elements of a list cannot be read, with names in the place of ids. */
type OwnedRowsErrorReason =
  | Exclude<UnresolvedInlineRowsReason, { readonly kind: 'hostRowConflict' | 'invalidSchema' }>
  | {
      readonly kind: 'hostRowConflict'
      readonly hostType: PackageTypeKey
      readonly conflicts: readonly NamedRowConflict[]
    }
  | {
      readonly kind: 'invalidSchema'
      readonly diagnostics: readonly {
        readonly propertyPath: readonly PropertyId[]
        readonly error: TypedValidationError
      }[]
    }

type OwnedRowsError = {
  readonly kind: 'ownedRowsUnresolved'
  readonly viewerPackageId: PackageId
  readonly mount: InlineElementMountPath
  readonly reason: OwnedRowsErrorReason
}

/** The rows of the whole project that hold the elements of a mounted list. */
export function readOwnedInlineMapping(
  { project, pkg }: Pick<PackageReadScope, 'project' | 'pkg'>,
  mount: InlineElementMountPath,
): Result<OwnedInlineMapping, OwnedRowsError> {
  const result = composeOwnedInlineRows({ project, pkg }, mount)
  if (result.kind === 'unresolved') {
    const reason = ownedRowsErrorReason(project, result.reason)
    return Result.failure({ kind: 'ownedRowsUnresolved', viewerPackageId: pkg.id, mount, reason })
  }
  const { hostType, declaringHost, propertyPath } = result.slot
  const coordinate = { kind: 'inlineElement', hostType, declaringHost, propertyPath } as const
  return Result.success({ kind: 'inlineElement', coordinate, mount, result })
}

function ownedRowsErrorReason(project: Project, reason: UnresolvedInlineRowsReason): OwnedRowsErrorReason {
  if (reason.kind === 'hostRowConflict') {
    const { kind, hostType, conflicts } = reason
    const named = conflicts.map((conflict) => namedRowCompositionConflict(project, hostType, conflict))
    return { kind, hostType, conflicts: named }
  }
  if (reason.kind !== 'invalidSchema') return reason
  return {
    kind: reason.kind,
    diagnostics: reason.diagnostics.map(({ propertyPath, cause }) => {
      const error = toApplicationError(DomainTypeError.structural(cause))
      return error.kind === 'validationError'
        ? { propertyPath, error }
        : invariantViolation('Invariant violation: a fault of an inline list is a validation error')
    }),
  }
}
