import type { LocalDomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  type CompositeKeyRename,
  type CompositeKeyRenameFailure,
  recomposePackageCompositeKeyRenames,
} from '#core/rows/identity/keys/composite-key-renames.ts'
import {
  type CompositeKeyResolvabilityIssue,
  validateCompositeKeyResolvability,
} from '#core/rows/identity/keys/composite-key-resolvability.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** New ids for the rows of a type whose key has changed, as far as the package that declares the type writes them. */
type CompositeKeyRepair = {
  readonly type: PackageTypeKey
  readonly definition: LocalDomainType
  /** None when all ids follow from the key. */
  readonly renames: readonly CompositeKeyRename[]
}

export type CompositeKeyRepairFailure =
  | { readonly kind: 'typeNotFound'; readonly typeId: DomainTypeId }
  | { readonly kind: 'resolvabilityIssue'; readonly issue: CompositeKeyResolvabilityIssue }
  /** The type comes from another package, or its rows have no key. */
  | { readonly kind: 'repairUnavailable'; readonly type: PackageTypeKey }
  | CompositeKeyRenameFailure

type TypeToRepair = { readonly project: Project; readonly pkg: Package; readonly typeId: DomainTypeId }

export function planCompositeKeyRepair({
  project,
  pkg,
  typeId,
}: TypeToRepair): Result<CompositeKeyRepair, CompositeKeyRepairFailure> {
  const bound = requirePackageRevision(project, pkg)
  const target = bound.project.typeIndex.resolvedTypeInPackage(bound.pkg, typeId)
  if (target === undefined) return Result.failure({ kind: 'typeNotFound', typeId })
  const lookup = bound.createRefTargetIdentityLookup()
  const [issue] = validateCompositeKeyResolvability({ target, lookup })
  if (issue !== undefined) return Result.failure({ kind: 'resolvabilityIssue', issue })
  const type = target.declaration
  const { compositeKey } = target.resolved.identity
  if (target.kind === 'overlay' || compositeKey === undefined) {
    return Result.failure({ kind: 'repairUnavailable', type })
  }
  const renames = recomposePackageCompositeKeyRenames({
    pkg: bound.pkg,
    project: bound.project,
    type,
    host: type,
    resolved: target.resolved,
    compositeKey,
  })
  return Result.map(renames, (moves) => ({ type, definition: target.domainType, renames: moves }))
}
