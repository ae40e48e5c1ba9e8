/*
 * Walks from one row to the next along a chain of references and hands back a read context for the
 * row at the end. Each hop reads an id from the current row, looks it up among the rows of the
 * hop's target mount, and makes the row it finds the current one. The walk ends in one of three
 * ways: the last row is reached, an optional reference is empty, or a hop fails with a single
 * warning. Warnings about deciding cells gather on the way and travel with the first two outcomes
 * only.
 */
import { deployMountAt, propertiesOfView } from '#core/deploy/reads/deploy-mounts.ts'
import type { RefTargetReason, SourceReadWarning, WalkedReference } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { IdRefTerminal, ReferenceHop } from '#core/model/bindings/binding-source.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { referenceReadCell } from '#core/rows/composition/row-provenance.ts'
import { propertyReadSite } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import type { InstanceView } from '#core/rows/identity/instance-view.ts'
import type { RowSelection } from '#core/rows/identity/row-selection.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { decidingCellWarnings } from './property-values.ts'
import { refTargetOf, withholdersOf } from './sent-reference-warnings.ts'
import { propertiesOf, type SourceReadContext, type SourceReadResult, viewOf } from './source-read-context.ts'

/**
 * A subset of the reasons for a failed hop, which lets followReference return a failure of
 * readRefId unchanged.
 */
type RefReadFailure = Extract<
  RefTargetReason,
  {
    readonly reason: 'refTypeViewUnavailable' | 'refPropertyDefinitionMissing' | 'refValueMissing' | 'refValueNotString'
  }
>

/** The id that a reference of the row holds; nothing when it may be empty and is. */
function readRefId(
  row: MountedRow,
  propertyId: PropertyId,
  resolver: DeployInstanceResolver,
  view: InstanceView,
): Result<string | undefined, RefReadFailure> {
  const properties = propertiesOfView(view, resolver)
  const property = properties?.byId.get(propertyId)
  // The reserved id needs no definition: it can be read from the row even when the type view has
  // no properties.
  if (propertyId !== RESERVED_ID && (properties === undefined || property === undefined)) {
    const reason = properties === undefined ? 'refTypeViewUnavailable' : 'refPropertyDefinitionMissing'
    return Result.failure({ reason, readSite: propertyReadSite(row, view, resolver) })
  }
  // The same choice as in readPropertyValue: the effective value where the properties are known,
  // otherwise the raw cell.
  const value = properties ? PropertyValueRead.effectiveValue(row, propertyId, properties) : row.getValue(propertyId)
  if (typeof value === 'string') return Result.success(value)
  // Only undefined counts as empty here; null is reported as a value that is not a string.
  if (value !== undefined) return Result.failure({ reason: 'refValueNotString' })
  // Absence is accepted only when a definition says that it is normal. Without one, as may happen
  // for the reserved id, it is a failure.
  return properties && property && PropertyValueRead.isAbsenceNormal(property, row, properties)
    ? Result.success(undefined)
    : Result.failure({ reason: 'refValueMissing' })
}

/** Where a chain of references leads. */
type RefTargetRead =
  | (OnTheWay & {
      readonly kind: 'reached'
      readonly context: SourceReadContext
      /**
       * A function, so that property names are looked up only when somebody asks for the chain.
       */
      readonly refChain: () => readonly WalkedReference[]
    })
  /** An optional reference on the way is empty. */
  | (OnTheWay & { readonly kind: 'absent' })
  | { readonly kind: 'failed'; readonly warning: SourceReadWarning }

/** What is wrong in cells that decide, in rows to which references led, whether the next one counts. */
type OnTheWay = { readonly warnings: SourceReadResult['warnings'] }

/**
 * The context is kept with each hop because the name of a property has to be looked up in the type
 * of the row that holds it, not in that of the first or last row.
 */
type WalkedHop = { readonly from: SourceReadContext; readonly propertyId: PropertyId }

/** The row that the references reach, as a context of its own. The first that leads nowhere ends the walk. */
export function resolveIdRefTargetInstance(
  { refChain }: Pick<IdRefTerminal, 'refChain'>,
  context: SourceReadContext,
): RefTargetRead {
  const walked: WalkedHop[] = []
  const walkedReferences = () =>
    walked.map(({ from, propertyId }): WalkedReference => {
      const propertyName = propertiesOf(from)?.byId.get(propertyId)?.name
      return { propertyId, ...(propertyName === undefined ? {} : { propertyName }) }
    })
  const warnings: OnTheWay['warnings'][number][] = []
  let from = context
  for (const hop of refChain) {
    // The cells of the first row are looked at with its resource.
    if (from !== context) warnings.push(...decidingCellWarnings(hop.refPropertyId, from))
    // Recorded before the hop is tried, so that the chain in a failure warning includes the
    // reference that failed.
    walked.push({ from, propertyId: hop.refPropertyId })
    const followed = followReference(from, hop)
    if (followed.kind === 'failure') {
      // The warning belongs to the first row but points to the cell that failed. In a walk from A
      // to B whose next hop fails, instanceId is that of A, refChain lists both references, and
      // referenceRead is the cell in B.
      const warning: SourceReadWarning = {
        kind: 'refTargetNotFound',
        instanceId: context.instance.id,
        parameterName: context.parameterName,
        refChain: walkedReferences(),
        referenceRead: referenceReadCell(from.cells?.cellProvenance, hop.refPropertyId),
        ...followed.error,
      }
      return { kind: 'failed', warning }
    }
    // The remaining hops are not tried, but warnings gathered so far are passed on, since a wrong
    // deciding cell may be why the reference counts as empty.
    if (followed.value === undefined) return { kind: 'absent', warnings }
    from = followed.value
  }
  // For an empty chain this is the starting context itself, without warnings.
  return { kind: 'reached', context: from, refChain: walkedReferences, warnings }
}

/** Nothing for an empty reference. */
function followReference(
  context: SourceReadContext,
  { refPropertyId, targetMountPath }: ReferenceHop,
): Result<SourceReadContext | undefined, RefTargetReason> {
  const { instance, instanceResolver } = context
  const view = viewOf(context)
  const target = deployMountAt(context, targetMountPath)
  // Checked before the id is read, so a mount that cannot be resolved is reported even where the
  // reference is empty.
  if (view === undefined || target.site === undefined) {
    return Result.failure({ reason: 'targetMountUnresolvable', targetMountPath })
  }
  const read = readRefId(instance, refPropertyId, instanceResolver, view)
  if (read.kind === 'failure') return read
  const refId = read.value
  if (refId === undefined) return Result.success(undefined)
  // Serves only the failures below. An ordinary view names the type by its own criteria; otherwise
  // the type id of the mount path has to do.
  const targetType = instanceResolver.typeRefFor(
    target.view?.kind === 'ordinary' ? target.view.criteria : { definitionTypeId: targetMountPath.typeId },
  )
  if (target.rows === undefined) {
    return Result.failure({
      reason: 'targetRowsUnresolvable',
      targetPackageId: declaringPackageIdOf(target.site),
      targetType,
      cause: typedValidationError({
        field: 'mountPath',
        code: 'hostMapping.rowSourceUnresolved',
        context: { mount: MountPath.toResolutionKey(targetMountPath), reason: 'rowSourceUnavailable' },
      }),
    })
  }
  const found = target.rows.lookupExactId(refId)
  if (found.kind === 'unique') return Result.success(contextAt(context, found.instance, target.rows, target.view))
  const property = propertiesOf(context)?.byId.get(refPropertyId)
  // Two sources explain why a row is not sent. Packages that withhold it, as the writer of the
  // reference sees it, come first; failing that, an ambiguous lookup gives an empty list. So an id
  // held by two rows ends as notSent with withheldBy [], while an id that is simply unknown leaves
  // undefined and ends as noInstance.
  const reference = property && refTargetOf(context, property)
  // Rows that share an id are not sent either.
  const withheldBy =
    (reference && withholdersOf(context, refPropertyId, reference, refId)) ??
    (found.kind === 'ambiguous' ? [] : undefined)
  return Result.failure(
    withheldBy === undefined
      ? { reason: 'noInstance', targetType, refId }
      : { reason: 'notSent', targetType, refId, withheldBy },
  )
}

const declaringPackageIdOf = (site: MountedSite) =>
  (site.kind === 'domainType' ? site : site.host).resolution.declaration.packageId

/** The same read, gone on to another row. */
export function contextAt(
  context: SourceReadContext,
  instance: MountedRow,
  rows: RowSelection,
  instanceView: InstanceView | undefined,
): SourceReadContext {
  // An unknown origin becomes undefined; the search for the writer of a cell then falls back to
  // the package of the read.
  const known = rows.rowOriginOf(instance)
  // Everything tied to the row must be replaced together: with the old cells or view, values of
  // the new row would be judged by the provenance and type of the previous one. The rest, such as
  // scope, resolver and parameter name, carries over.
  return {
    ...context,
    instance,
    instanceOrigin: known.kind === 'known' ? known.origin : undefined,
    cells: { cellProvenance: rows.cellProvenanceOf(instance) },
    instanceView,
  }
}
