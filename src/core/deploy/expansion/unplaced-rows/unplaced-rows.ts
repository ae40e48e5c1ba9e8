import type { ExpandedBindings, MountedBindingExpansion } from '#core/deploy/expansion/binding-expansion.ts'
import { type StoredRow, storedRowKey } from '#core/deploy/expansion/warnings/warning-keys.ts'
import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import { type BuiltKeys, builtKeys, type CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import { ancestorsOf, ParentRef } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import { ResourceFieldSources } from '#core/transforms/resource-facts/field-sources/resource-field-sources.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { indexWarnings, type ResourceWarnings, type RowWarning, rowWarningsOf } from './row-warnings.ts'

/** Why a row that could have been built was left out. */
export type RowOmissionReason<Warning> =
  /** Its action is none. */
  | { readonly kind: 'actionRefused'; readonly warnings: readonly Warning[] }
  /** Its program gives no action for the row. */
  | { readonly kind: 'noAction' }
  /** Its list holds more than the backend takes. */
  | { readonly kind: 'itemCountExceeded'; readonly failure: { readonly kind: string } }

export type RowOmission<Warning> = StoredRow & { readonly reason: RowOmissionReason<Warning> }

/** A place for child elements that was not looked into. */
export type SkippedElement = {
  readonly parentResourceId: MasterDataResourceId
  readonly jsonKey: string
  readonly model?: KvxResourceLocation
}

export type UnplacedReason<Warning> =
  | RowOmissionReason<Warning>
  /** The row belongs to none of the parent rows that were written. */
  | { readonly kind: 'notSelected' }
  /** No row of the parent was written. */
  | { readonly kind: 'noParent' }
  /** It stands below an element that its parent rows do not have. */
  | { readonly kind: 'elementSkipped' }

/** A row of a resource that no row of the built master data carries. */
export type UnplacedRow<Warning> = StoredRow & {
  /** Key of the resource. */
  readonly resourceRef: string
  /** Those that the row would have on the backend. */
  readonly keys: BuiltKeys
  readonly reason: UnplacedReason<Warning>
  readonly warnings: readonly Warning[]
}

export type BuiltRows<Warning> = {
  /** The rows that were written. */
  readonly rows: Iterable<{ readonly scope: CapturedResourceScope }>
  readonly omissions: readonly RowOmission<Warning>[]
  readonly skippedElements: readonly SkippedElement[]
  /** The namespace, whose own row is no row of its master data. */
  readonly untraversedRootId?: MasterDataResourceId | undefined
  readonly resources: readonly MasterDataResource[]
  readonly expandedBindings: ReadonlyMap<MasterDataResourceId, ExpandedBindings>
  readonly scope: PackageReadScope
  readonly warnings: readonly Warning[]
}

/** The rows that a build has left out, resource by resource in the order of their rows. */
export function collectUnplacedRows<Warning extends RowWarning>(
  build: BuiltRows<Warning>,
): readonly UnplacedRow<Warning>[] {
  const { resources, expandedBindings, untraversedRootId, skippedElements, warnings } = build
  const index = indexWarnings(warnings)
  const written = new Map<MasterDataResourceId, WrittenRows>()
  const noneWritten = (resourceId: MasterDataResourceId) => new WrittenRows(resourceId, build.rows)
  for (const { scope } of build.rows) entryOf(written, scope.resourceId, noneWritten).add(scope)
  const omissions = new Map(build.omissions.map((omission) => [storedRowKey(omission), omission.reason]))
  return resources.flatMap((resource) => {
    const expansion = expandedBindings.get(resource.id)
    if (resource.id === untraversedRootId || expansion?.kind !== 'mounted') return []
    return unplacedRowsOf(resource, expansion, {
      ...build,
      written: written.get(resource.id),
      isWritten: (resourceId) => written.has(resourceId) || resourceId === untraversedRootId,
      omissionsByRow: omissions,
      ofResource: index.get(resource.id),
      isInSkippedElement: placedInSkippedElement(resource, build.scope, skippedElements),
    })
  })
}

/** The rows of one resource that stand in the master data. */
class WrittenRows {
  readonly #resourceId: MasterDataResourceId
  readonly #all: BuiltRows<unknown>['rows']
  readonly #sourceRows = new Set<RowWithOrigin>()
  #keys?: ReadonlySet<string>

  constructor(resourceId: MasterDataResourceId, all: BuiltRows<unknown>['rows']) {
    this.#resourceId = resourceId
    this.#all = all
  }

  add({ origin }: CapturedResourceScope): void {
    if (origin.kind === 'mounted' && origin.sourceRow) this.#sourceRows.add(origin.sourceRow)
  }

  hasSource(sourceRow: RowWithOrigin | undefined): boolean {
    return sourceRow !== undefined && this.#sourceRows.has(sourceRow)
  }

  /** For rows that are not found as the same object. */
  has(row: StoredRow): boolean {
    this.#keys ??= new Set(
      Array.from(this.#all).flatMap(({ scope: { resourceId, origin } }) =>
        resourceId === this.#resourceId && origin.kind === 'mounted' ? [storedRowKey({ resourceId, ...origin })] : [],
      ),
    )
    return this.#keys.has(storedRowKey(row))
  }
}

type ResourceBuild<Warning> = BuiltRows<Warning> & {
  /** Those of the resource. */
  readonly written: WrittenRows | undefined
  /** Of resources with a row, and of the namespace. */
  readonly isWritten: (resourceId: MasterDataResourceId) => boolean
  readonly omissionsByRow: ReadonlyMap<string, RowOmissionReason<Warning>>
  readonly ofResource: ResourceWarnings<Warning> | undefined
  readonly isInSkippedElement: boolean
}

function unplacedRowsOf<Warning extends RowWarning>(
  resource: MasterDataResource,
  { sourceRows, entries }: MountedBindingExpansion,
  build: ResourceBuild<Warning>,
): readonly UnplacedRow<Warning>[] {
  const { id: resourceId } = resource
  const { scope, written, omissionsByRow, ofResource } = build
  const { pkg, project, catalog } = scope
  const missing = sourceRows.flatMap(({ rowId: instanceId, sourceRow }) => {
    if (written?.hasSource(sourceRow)) return []
    const row = { resourceId, instanceId, ...(sourceRow === undefined ? {} : { sourceRow }) }
    return written?.has(row) ? [] : [{ row, key: storedRowKey(row) }]
  })
  if (missing.length === 0) return []

  const entriesByRow = Map.groupBy(
    entries.filter((entry) => !entry.unplacedChildScope && !entry.unplacedParentScope),
    ({ rowId: instanceId, sourceRow }) => storedRowKey({ resourceId, instanceId, sourceRow }),
  )
  const sharers = Map.groupBy(sourceRows, ({ rowId }) => rowId)
  const fieldSources = catalog && ResourceFieldSources.of({ catalog, pkg, project, resource })
  const resourceRef = ExternalResourceRef.masterDataKey(pkg.id, resourceId)
  const parentId = ParentRef.parentId(resource.parent)
  const isParentWritten = parentId === undefined || build.isWritten(parentId)
  const reason = {
    kind: build.isInSkippedElement ? 'elementSkipped' : isParentWritten ? 'notSelected' : 'noParent',
  } as const
  return missing.map(({ row, key }) => {
    const [entry] = entriesByRow.get(key) ?? []
    const omission = omissionCause(omissionsByRow.get(key), ofResource)
    const isUnique = sharers.get(row.instanceId)?.length === 1
    return {
      ...row,
      resourceRef,
      keys: unplacedRowKeys(fieldSources, entry, row),
      reason: omission ?? reason,
      warnings: omission?.kind === 'actionRefused' ? omission.warnings : rowWarningsOf(ofResource, row, isUnique),
    }
  })
}

/** A row has no action either where packages compete for it. */
function omissionCause<Warning extends RowWarning>(
  omission: RowOmissionReason<Warning> | undefined,
  ofResource: ResourceWarnings<Warning> | undefined,
): RowOmissionReason<Warning> | undefined {
  const warnings = ofResource?.slotRefusals ?? []
  return omission?.kind === 'noAction' && warnings.length > 0 ? { kind: 'actionRefused', warnings } : omission
}

/** Whether the resource fills an element that was not looked into, or stands below one. */
function placedInSkippedElement(
  resource: MasterDataResource,
  { pkg }: Pick<PackageReadScope, 'pkg'>,
  skippedElements: readonly SkippedElement[],
): boolean {
  if (skippedElements.length === 0) return false
  const skippedBelow = Map.groupBy(skippedElements, ({ parentResourceId }) => parentResourceId)
  return [resource, ...ancestorsOf(pkg.masterDataResources, resource).ancestors].some(({ parent, location }) => {
    switch (parent.kind) {
      case 'root':
        return false
      case 'arrayElement':
        return skippedBelow.get(parent.parentId)?.some(({ jsonKey }) => jsonKey === parent.arrayProperty) === true
      case 'direct':
        return (
          skippedBelow
            .get(parent.parentId)
            ?.some(({ model }) => model?.service === location.service && model.modelName === location.modelName) ===
          true
        )
      default:
        return assertNever(parent)
    }
  })
}

/** The keys of a row that was not built, as far as they are known without building it. */
function unplacedRowKeys(
  fieldSources: ResourceFieldSources | undefined,
  boundEntry: ExpandedEntry | undefined,
  { instanceId, sourceRow }: Pick<StoredRow, 'instanceId' | 'sourceRow'>,
): BuiltKeys {
  const valueOfField = (fieldName: KvxPropertyName): StaticValue | undefined => {
    const bound = boundEntry?.bindings.find(({ parameterName }) => parameterName === String(fieldName))
    if (bound !== undefined) return bound.value
    const source = fieldSources?.fields.get(fieldName)
    if (source?.kind === 'static') return source.value
    if (sourceRow === undefined) return undefined
    if (source?.kind === 'rowId') return instanceId
    return source?.kind === 'rowProperty' ? sourceRow.instance.getValue(source.propertyId) : undefined
  }
  return builtKeys(fieldSources?.model, valueOfField)
}
