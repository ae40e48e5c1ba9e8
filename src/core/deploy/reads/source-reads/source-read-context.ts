import { type DeployMount, deployMountAt, propertiesOfView } from '#core/deploy/reads/deploy-mounts.ts'
import type { SourceReadWarning, UnsentReferenceWarning } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import type { MissingTerminal } from '#core/rows/binding-analysis/sources/source-property.ts'
import type { RowOrigin, RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { InstanceView } from '#core/rows/identity/instance-view.ts'
import type { InstanceResolverRow } from '#core/rows/identity/row-selection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** The parent rows that a row was placed below, by parent resource. */
export type ParentInstanceOverrides = ReadonlyMap<MasterDataResourceId, RowWithOrigin>

/** A row for which a parameter is filled. */
export type SourceReadContext = {
  readonly instance: MountedRow
  readonly instanceOrigin?: RowOrigin | undefined
  /** Tells who wrote the cells of the row. */
  readonly cells?: Pick<InstanceResolverRow, 'cellProvenance'>
  /** Holds the binding that is read; its mount gives the row. */
  readonly sourceResource: MasterDataResource
  /** That of the resource's mount when it is absent. */
  readonly instanceView?: InstanceView | undefined
  readonly scope: PackageReadScope
  readonly parameterName: string
  /** The parameter takes the id of a row as a number. */
  readonly idField?: IdNumberField | undefined
  /** Empty when a read begins. */
  readonly visitedParentResourceIds: ReadonlySet<MasterDataResourceId>
  readonly parentInstanceOverrides?: ParentInstanceOverrides | undefined
  readonly instanceResolver: DeployInstanceResolver
}

export type SourceReadResult = {
  readonly value?: StaticValue
  readonly warnings: readonly (SourceReadWarning | UnsentReferenceWarning)[]
  /** What an invalid path did not reach. */
  readonly missingTerminal?: MissingTerminal
  /** The parent resources below whose rows the row was placed for this value. */
  readonly placementDependentParentIds?: readonly MasterDataResourceId[]
}

export const NOTHING_READ: SourceReadResult = { warnings: [] }

export const unreadBecause = (warning: SourceReadWarning): SourceReadResult => ({ warnings: [warning] })

/** What the mount of the source resource gives. */
export function ownMountOf(context: SourceReadContext): DeployMount {
  const { scope, sourceResource } = context
  const mount = scope.bound.resolveEffectiveMountPath(sourceResource)
  return mount === undefined ? {} : deployMountAt(context, mount)
}

export const viewOf = (context: SourceReadContext): InstanceView | undefined =>
  context.instanceView ?? ownMountOf(context).view

/** Nothing when the type behind the view is gone. */
export function propertiesOf(context: SourceReadContext): EffectiveProperties | undefined {
  const view = viewOf(context)
  return view && propertiesOfView(view, context.instanceResolver)
}
