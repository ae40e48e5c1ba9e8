import type { RowBindingContext, TransformContext } from '#core/deploy/expansion/expansion-context.ts'
import type { BindingExpansionWarning, TransformCallSite } from '#core/deploy/expansion/expansion-warnings.ts'
import { resolveExpansionSource } from '#core/deploy/expansion/read-expansion-source.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type {
  OwnPropertySource,
  TransformArgument,
  TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { type CellProvenance, referenceReadCell } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { type ResolvedInvocationArguments, resolveTransformInvocationArguments } from './transform-arguments.ts'
import type { ResolvedArguments, TransformRun } from './transform-evaluation.ts'

/** Which sources may be read; without it all may. */
export type SourceFilter = (source: BindingSource) => boolean

type InvocationTarget = {
  /** Absent, without a warning, while no transform is chosen. */
  readonly target?: VisibleTransform
  readonly warning?: BindingExpansionWarning
}

export function resolveInvocationTarget(
  { target }: Pick<TransformInvocation, 'target'>,
  call: TransformCallSite,
  { expansion }: RowBindingContext,
): InvocationTarget {
  if (target.kind === 'unselected') return {}
  const { transformPackageId, transformId } = target
  const found = expansion.facts.transforms.resolution.resolveCrossPackageRef(transformPackageId, transformId)
  if (found.kind === 'resolved') return { target: found.target }
  return { warning: { kind: 'transformNotFound', ...call, transformPackageId, transformId, reason: found.reason } }
}

/** How the transforms of a program run for a row of its resource. */
export const transformRunOf = ({ expansion, row }: RowBindingContext, call: TransformCallSite): TransformRun => {
  const { resolution, resourceKeys } = expansion.facts.transforms
  const { authoredResource } = expansion.resource
  return { resolution, call, resourceKeysOf: (output) => resourceKeys(output, authoredResource, row.instance) }
}

type RowArguments = {
  /** Absent when the transform cannot run for the row. */
  readonly args?: ResolvedArguments
  readonly warnings: readonly BindingExpansionWarning[]
}

export function resolveTransformArguments(
  target: VisibleTransform,
  args: readonly TransformArgument[],
  context: RowBindingContext,
  { call, canReadSource }: { readonly call: TransformCallSite; readonly canReadSource?: SourceFilter | undefined },
): RowArguments {
  const resolved = resolveTransformInvocationArguments(target, args, {
    ...transformRunOf(context, call),
    readProperty({ source }, report) {
      if (canReadSource?.(source) === false) return { kind: 'invalid' }
      const read = resolveExpansionSource(context, call.parameterName, source)
      for (const warning of read.warnings) report(warning)
      const rowDependentAbsence = read.warnings.length === 0 && read.placementDependentParentIds === undefined
      return { kind: 'read', value: read.value, rowDependentAbsence }
    },
  })
  const { diagnostics, incomplete } = resolved
  if (incomplete === undefined) return { args: resolved, warnings: diagnostics }
  return { warnings: [...diagnostics, ...incomplete.rowDependentReports] }
}

/** A row whose type brings a transform along, and the resource that is filled with it. */
type StoredRowCall = {
  readonly transforms: TransformContext
  readonly resource: MasterDataResource
  /** Those with which the calling type reads the row. */
  readonly properties: EffectiveProperties
  /** What the property holds, with references by the ids of rows as they are sent. */
  readonly asSent: (propertyId: PropertyId, value: StaticValue) => StaticValue
  /** What is wrong with a value for its property, whatever the transform does with it. */
  readonly faultsOf: (
    property: DomainTypeProperty,
    value: StaticValue | undefined,
  ) => readonly BindingExpansionWarning[]
  readonly cells: CellProvenance | undefined
  readonly warningInstanceId: MountedRowId
}

/** How the transforms of a domain type run for one of its rows. */
export const storedRowTransformRun = (
  row: MountedRow,
  { transforms, resource, warningInstanceId: instanceId }: StoredRowCall,
): TransformRun => ({
  resolution: transforms.resolution,
  call: { instanceId, parameterName: ACTION_PROGRAM_PATH },
  resourceKeysOf: (output) => transforms.resourceKeys(output, resource, row),
})

/** The same for arguments that name properties of the row itself. */
export const resolveTransformArgumentsForRow = (
  args: readonly TransformArgument<OwnPropertySource>[],
  row: MountedRow,
  target: VisibleTransform,
  stored: StoredRowCall,
): ResolvedInvocationArguments =>
  resolveTransformInvocationArguments(target, args, {
    ...storedRowTransformRun(row, stored),
    readProperty({ propertyId }, report) {
      const value = PropertyValueRead.effectiveValue(row, propertyId, stored.properties)
      const property = propertyId === RESERVED_ID ? undefined : stored.properties.byId.get(propertyId)
      const faults = property === undefined ? [] : stored.faultsOf(property, value)
      for (const fault of faults) report(fault)
      return {
        kind: 'read',
        value: value === undefined ? undefined : stored.asSent(propertyId, value),
        rowDependentAbsence:
          faults.length === 0 && (propertyId === RESERVED_ID || stored.properties.byId.has(propertyId)),
        readCell: referenceReadCell(stored.cells, propertyId),
      }
    },
  })
