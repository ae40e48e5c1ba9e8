/*
 * Reads what a binding source gives for one row and explains in warnings why a value is missing or
 * doubtful. A source first climbs through parent resources and then ends at a property, either of
 * the row reached or of a row behind a chain of references. Each climb yields a new context, and
 * the last one is what the end of the source is read from; a step that fails returns a finished
 * result in place of a context. Ways that were checked once are remembered per instance resolver,
 * so that later rows of the same type go straight to their cell.
 */
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { BindingSource, type BindingSourceTerminal, type IdRefTerminal } from '#core/model/bindings/binding-source.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  inspectBindingSourceProperty,
  type SourceInspection,
} from '#core/rows/binding-analysis/sources/source-inspection.ts'
import { propertyReadSite } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import type { InstanceView } from '#core/rows/identity/instance-view.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type ParentMount, parentMountOf, parentRefKeyOf, resolveParentRow } from './parent-instance.ts'
import {
  decidingCellWarnings,
  ownPropertyRefusal,
  propertyNotFound,
  readDirectPropertyValue,
  readPropertyValue,
} from './property-values.ts'
import { contextAt, resolveIdRefTargetInstance } from './reference-chain.ts'
import {
  NOTHING_READ,
  propertiesOf,
  type SourceReadContext,
  type SourceReadResult,
  unreadBecause,
  viewOf,
} from './source-read-context.ts'

/** What a binding reads for a row. Why a value is missing or doubtful stands in the warnings. */
export function resolveBindingSource(source: BindingSource, context: SourceReadContext): SourceReadResult {
  // A proven source has no scopes, so there are no parents to climb and no placements to report.
  if (isProvenRead(source, context)) {
    return readPropertyValue(source.terminal.propertyId, context)
  }
  const { parameterName } = context
  const dependencyResource = BindingSource.firstDependencyResourceKey(source)
  // Asked before any parent is climbed, so that a source with a local parent followed by a
  // resource of another package gives this one warning and none about the parent.
  if (dependencyResource !== undefined) {
    return unreadBecause({ kind: 'sourceThroughDependencyResource', parameterName, dependencyResource })
  }
  const reached = contextBehindParents(source, context)
  // Only a finished result has `warnings`; a context does not. The climb uses the same test to
  // tell the two apart.
  if ('warnings' in reached) return reached
  // Parents whose row the caller chose. A value read through them holds for that choice alone, so
  // the result names them.
  const placed = BindingSource.localParentResourceIds(source).filter((parentId) =>
    context.parentInstanceOverrides?.has(parentId),
  )
  const result = readTerminal(source.terminal, reached)
  // The field is left out, not empty, when no placed parent was passed.
  return placed.length === 0 ? result : { ...result, placementDependentParentIds: placed }
}

/** Rows for which a source is known to read one of their own properties. */
type ProvenRows = {
  /**
   * All three must agree before a proof is used again: the resource and the view as the same
   * objects, the type by its key.
   */
  readonly resource: MasterDataResource
  readonly view: InstanceView
  readonly type: PackageTypeKey
}

/**
 * Held by the resolver, so that a proof cannot outlive the rows it was made for. A source keeps
 * only its latest proof; rows of alternating types are checked again each time, which costs time
 * but does not change the result.
 */
const provenReads = new WeakMap<DeployInstanceResolver, Map<BindingSource, ProvenRows>>()

/** Nearly all rows of a resource are of one type, so that the way to the property need be looked at only once. */
function isProvenRead(source: BindingSource, context: SourceReadContext): boolean {
  const { scopes, terminal } = source
  const { instance, instanceResolver, sourceResource: resource, instanceView: view } = context
  // With scopes or references the row that is reached depends on the cells of each row, so nothing
  // could be proven for a whole type.
  if (scopes.length > 0 || terminal.kind !== 'direct' || instance.kind !== 'authored' || view === undefined)
    return false
  const { type } = instance
  const proven = entryOf(provenReads, instanceResolver, () => new Map<BindingSource, ProvenRows>())
  const known = proven.get(source)
  if (known?.resource === resource && known.view === view && PackageTypeKey.equals(known.type, type)) return true
  // A refusal is not remembered. Its warning names the row, so the full read has to produce it
  // anew for each one.
  if (invalidReadSourcePath(source, context) !== undefined || ownPropertyRefusal(terminal, context) !== undefined) {
    return false
  }
  proven.set(source, { resource, view, type })
  return true
}

/** The row of the last parent that a source goes through, or the result of the read when it cannot be told. */
export function contextBehindParents(
  source: BindingSource,
  context: SourceReadContext,
): SourceReadContext | SourceReadResult {
  // Without parents the row itself has to offer the property, so the path is checked here and the
  // context is handed back unchanged.
  if (source.scopes.length === 0) return invalidReadSourcePath(source, context) ?? context
  const parentIds = BindingSource.localParentResourceIds(source)
  let at = context
  // The nearest parent comes first. Each round looks for the parent of the row that the round
  // before has reached.
  for (const [index, parentId] of parentIds.entries()) {
    // Comes before the check of the path, so that a parent which is gone is reported as such and
    // not as an invalid path.
    const parent = readableParent(parentId, at)
    if ('warnings' in parent) return parent
    // Only the last parent has to give the rows of the property.
    const invalid = index === parentIds.length - 1 ? invalidReadSourcePath(source, at, index) : undefined
    // With two parents, only the round with index 1 checks. It stands at the first parent by then
    // and starts the inspection at scope 1.
    if (invalid !== undefined) return invalid
    const read = resolveParentRow(parent, at)
    if (read.kind === 'unresolved') return unreadBecause(read.warning)
    const { rows, view } = parent.mount
    // The fields below `contextAt` must come after it to take effect. The visited parents go into
    // a new set, so that the caller's context stays as it was and can be used for other reads.
    at = {
      ...contextAt(at, read.row.instance, rows, view),
      instanceOrigin: read.row.origin,
      sourceResource: parent.parentResource,
      visitedParentResourceIds: new Set([...at.visitedParentResourceIds, parentId]),
    }
  }
  return at
}

/** The result of the read when the parent has no rows that could be read. */
function readableParent(parentId: MasterDataResourceId, context: SourceReadContext): ParentMount | SourceReadResult {
  const { scope, parameterName, visitedParentResourceIds } = context
  const named = { parameterName, parentResourceId: parentId, parentResourceRefKey: parentRefKeyOf(parentId, context) }
  // A source that names the same parent twice ends here on the second visit.
  if (visitedParentResourceIds.has(parentId)) return unreadBecause({ kind: 'circularParentReference', ...named })
  // Only resources of the reading package are searched; an id that it does not hold counts as
  // missing.
  const parentResource = scope.pkg.masterDataResources.get(parentId)
  if (parentResource === undefined) {
    return unreadBecause({ kind: 'parentResourceNotFound', reason: 'missing', ...named })
  }
  // A resource without a mount, such as `Plain` in the tests, ends here.
  return (
    parentMountOf(parentResource, context) ??
    unreadBecause({ kind: 'parentResourceNotFound', reason: 'mountTypeUnresolved', ...named })
  )
}

/** The result of the read when the source leads to no property; scopes before `scopeStart` are walked already. */
function invalidReadSourcePath(
  source: BindingSource,
  context: SourceReadContext,
  scopeStart = 0,
): SourceReadResult | undefined {
  const { scope, sourceResource: resource, instance, parameterName } = context
  const inspected = inspectBindingSourceProperty({ source, resource, bound: scope.bound, scopeStart })
  // The view of the row counts only when the property is read from this very row. With one scope
  // still ahead, the lengths are 1 and 0, and the property is not sought in the view of the child.
  const isDirect = source.scopes.length === scopeStart && source.terminal.kind === 'direct'
  const view = isDirect ? selectedDirectReadView(context) : undefined
  // Where no view can be chosen, the inspection of the package's own declarations decides alone.
  const inspection = view === undefined ? inspected : inspectInView(source, inspected, view)
  if (inspection.kind === 'success') return undefined
  const { issue, missingTerminal } = inspection.error
  const propertyId = BindingSource.getPropertyId(source)
  const sourceKey = BindingSource.identityKey(source)
  return {
    ...unreadBecause({
      kind: 'sourcePathInvalid',
      propertyId,
      sourceKey,
      instanceId: instance.id,
      parameterName,
      issue,
    }),
    ...(missingTerminal === undefined ? {} : { missingTerminal }),
  }
}

/** The declaration with which the row is sent. */
type DirectReadView = {
  readonly definitionTypeId: DomainTypeId
  readonly packageId: PackageId
  readonly snapshot: CompiledSnapshot
}

function selectedDirectReadView(context: SourceReadContext): DirectReadView | undefined {
  // Each `undefined` in this function means that the view has no say, not that the read fails.
  const view = viewOf(context)
  if (view?.kind !== 'ordinary' || view.snapshot === undefined) return undefined
  const { definitionTypeId } = view.criteria
  const site = propertyReadSite(context.instance, view, context.instanceResolver)
  if (definitionTypeId === undefined || site.kind !== 'ordinary' || site.packageId === undefined) return undefined
  return { definitionTypeId, packageId: site.packageId, snapshot: view.snapshot }
}

/** A property can exist for the package alone, or only as the rows are sent. */
function inspectInView(
  { terminal }: BindingSource,
  inspection: SourceInspection,
  { definitionTypeId, snapshot }: DirectReadView,
): Result<
  unknown,
  Pick<Extract<SourceInspection, { readonly kind: 'failure' }>['error'], 'issue' | 'missingTerminal'>
> {
  // The snapshot describes one type, so a mount of another type has to be left to the inspection.
  const isOfView =
    terminal.kind === 'direct' && terminal.mountPath.kind === 'local' && terminal.mountPath.typeId === definitionTypeId
  // The view can settle only whether the property exists. Any other issue of the inspection
  // stands.
  const isDecidable = inspection.kind === 'success' || inspection.error.issue.kind === 'propertyMissing'
  if (!isOfView || !isDecidable) return inspection
  const { mountPath, propertyId } = terminal
  // The view outweighs the inspection: a property that is present as the rows are sent is valid,
  // even if the package alone does not have it.
  if (snapshot.resolved.effectiveProperties.byId.has(propertyId)) return Result.success()
  const missingTerminal = { mountPath, propertyId, canonicalType: snapshot.canonicalType }
  // When both miss the property, the error of the inspection is kept. When only the view misses
  // it, the failure is made here, with the package that the inspection found.
  return inspection.kind === 'failure'
    ? inspection
    : Result.failure({
        issue: { kind: 'propertyMissing' },
        missingTerminal: { packageId: inspection.value.sourcePackageId, ...missingTerminal },
      })
}

const readTerminal = (terminal: BindingSourceTerminal, context: SourceReadContext): SourceReadResult =>
  terminal.kind === 'direct' ? readDirectPropertyValue(terminal, context) : readReferencedProperty(terminal, context)

function readReferencedProperty(terminal: IdRefTerminal, context: SourceReadContext): SourceReadResult {
  const target = resolveIdRefTargetInstance(terminal, context)
  // An empty reference is no failure: it reads nothing and, if nothing else was noted on the way,
  // gives no warning. A reference to a row that does not exist gives a warning.
  if (target.kind === 'absent') return target.warnings.length === 0 ? NOTHING_READ : { warnings: target.warnings }
  if (target.kind === 'failed') return unreadBecause(target.warning)
  const { context: reached, refChain } = target
  const { propertyId } = terminal
  const properties = propertiesOf(reached)
  const view = viewOf(reached)
  // `properties` may be undefined, and then the test holds as well; the reason below tells the two
  // cases apart. Without a view this check is passed over and the plain read decides.
  if (view !== undefined && !properties?.byId.has(propertyId)) {
    return propertyNotFound(reached, propertyId, {
      reason: properties === undefined ? 'refTargetTypeViewUnavailable' : 'refTargetPropertyDefinitionMissing',
      readSite: propertyReadSite(reached.instance, view, reached.instanceResolver),
      refChain: refChain(),
    })
  }
  // Renames the reason, so that the warning blames the row referred to and not the one that reads.
  const read = readPropertyValue(propertyId, reached, (reason) => ({
    reason: reason === 'valueMissing' ? 'refTargetValueMissing' : reason,
  }))
  // Warnings about the way to the value come before those about the value itself.
  const ofDeciding = [...target.warnings, ...decidingCellWarnings(propertyId, reached)]
  return ofDeciding.length === 0 ? read : { ...read, warnings: [...ofDeciding, ...read.warnings] }
}
