import {
  collectInlineElementPropertyDiagnostics,
  type InlineElementDiagnostic,
} from '#core/model/domain-types/properties/inline-element-validation.ts'
import { type InlineElementSlot, resolveInlineElementSlot } from '#core/model/instances/inline-element-slot.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { InlineElementSite } from '#core/model/project/mounted-site.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage, type InlineElementSiteFailure } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowCompositionConflict } from '#core/rows/composition/overlay-evaluation.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import { type WriterType, writerViewsOf } from '#core/rows/composition/writer-views.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { InlineElementMountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

type WrittenRow = { readonly writerPackageId: PackageId; readonly rowKey: AuthoredValueRowKey }

type InlineSlotFailure =
  | { readonly kind: 'missingElementKey'; readonly propertyId: PropertyId; readonly index: number }
  | { readonly kind: 'invalidSchema'; readonly diagnostics: readonly InlineElementDiagnostic[] }

/** Why the elements of a list cannot be read from the rows that hold them. */
export type UnresolvedInlineRowsReason =
  | { readonly kind: 'revisionInvalid'; readonly cause: NotFoundError }
  | { readonly kind: 'projection'; readonly cause: InlineElementSiteFailure }
  | { readonly kind: 'canonicalRootMissing' }
  | {
      readonly kind: 'hostRowConflict'
      readonly hostType: PackageTypeKey
      readonly conflicts: readonly RowCompositionConflict[]
    }
  | InlineSlotFailure
  | WriterDeclarationFailure

/** The package that wrote a list does not mean the list that is read. */
type WriterDeclarationFailure = WrittenRow &
  (
    | { readonly kind: 'writerMissing' }
    | { readonly kind: 'writerDefinition'; readonly cause: Exclude<WriterType, { readonly kind: 'resolved' }> }
    | {
        readonly kind: 'writerDeclarationMismatch'
        readonly expected: PackageTypeKey
        /** Absent when the writer's view of the type lacks the list. */
        readonly actual?: PackageTypeKey | undefined
      }
  )

export type OwnedInlineRows =
  | {
      readonly kind: 'composed'
      readonly projection: InlineElementSite
      readonly slot: InlineElementSlot
      /** The rows that hold the elements. */
      readonly composition: RowComposition
    }
  | { readonly kind: 'unresolved'; readonly reason: UnresolvedInlineRowsReason }

/** The rows of the whole project in whose lists the elements of a mount stand. */
export function composeOwnedInlineRows(
  { project, pkg }: { readonly project: Project; readonly pkg: Package },
  mountPath: InlineElementMountPath,
): OwnedInlineRows {
  const unresolved = (reason: UnresolvedInlineRowsReason): OwnedInlineRows => ({ kind: 'unresolved', reason })
  const revision = project.forPackageRevision(pkg)
  if (revision.kind === 'failure') return unresolved({ kind: 'revisionInvalid', cause: revision.error })
  const bound = bindPackage(revision.value.project, revision.value.pkg)
  const site = bound.resolveInlineElementSite(mountPath)
  if (site.kind === 'failure') return unresolved({ kind: 'projection', cause: site.error })
  const hostType = site.value.host.resolution.canonicalType
  if (hostType === undefined) return unresolved({ kind: 'canonicalRootMissing' })
  const rows = composeProjectRows(bound.project, hostType)
  if (rows.kind === 'unresolved') {
    return invariantViolation('the resolved owned host root has no project row definer')
  }
  const { composition } = rows
  const { conflicts } = composition
  if (conflicts.length > 0) return unresolved({ kind: 'hostRowConflict', hostType, conflicts })
  const slot = buildInlineSlot(site.value, hostType)
  if (slot.kind === 'failure') return unresolved(slot.error)
  const failure = checkWriterDeclarations(bound.project, composition, slot.value)
  if (failure !== undefined) return unresolved(failure)
  return { kind: 'composed', projection: site.value, slot: slot.value, composition }
}

function buildInlineSlot(
  { host, propertyPath }: InlineElementSite,
  hostType: PackageTypeKey,
): Result<InlineElementSlot, InlineSlotFailure> {
  const { resolved } = host.resolution
  const slot = resolveInlineElementSlot(resolved, hostType, propertyPath)
  if (slot.kind === 'failure') {
    return slot.error.kind === 'missingElementKey'
      ? Result.failure(slot.error)
      : invariantViolation('Invariant violation: the schema of a resolved list resolves again')
  }
  const [listId] = propertyPath
  const list = resolved.effectiveProperties.byId.get(listId)
  const diagnostics = (list === undefined ? [] : collectInlineElementPropertyDiagnostics(list)).filter((diagnostic) =>
    isOnOnePath(diagnostic.propertyPath, propertyPath),
  )
  return diagnostics.length > 0 ? Result.failure({ kind: 'invalidSchema', diagnostics }) : slot
}

/** One of the paths begins with the other one. */
const isOnOnePath = (a: readonly PropertyId[], b: readonly PropertyId[]): boolean =>
  a.slice(0, b.length).every((id, index) => id === b[index])

/** The first list whose writer means another one; nothing when all elements follow the schema of the slot. */
function checkWriterDeclarations(
  project: Project,
  composition: Pick<RowComposition, 'type' | 'rows'>,
  { declaringHost, propertyPath: [listId] }: Pick<InlineElementSlot, 'declaringHost' | 'propertyPath'>,
): WriterDeclarationFailure | undefined {
  const views = writerViewsOf(project, composition.type)
  for (const { instance, authorPackageId, overriddenBy } of composition.rows) {
    if (!instance.values.has(listId)) continue
    const written = { writerPackageId: overriddenBy.get(listId) ?? authorPackageId, rowKey: instance.rowKey }
    if (project.getPackage(written.writerPackageId) === undefined) return { kind: 'writerMissing', ...written }
    const view = views.resolutionOf(written.writerPackageId)
    if (view.kind !== 'resolved') return { kind: 'writerDefinition', ...written, cause: view }
    const actual = view.resolution.resolved.properties.getDeclaringType(listId)
    if (actual === undefined || !PackageTypeKey.equals(actual, declaringHost)) {
      return { kind: 'writerDeclarationMismatch', ...written, expected: declaringHost, actual }
    }
  }
  return undefined
}
