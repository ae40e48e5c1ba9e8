import type { Catalog } from '#core/catalog/catalog.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName, TransformParameterName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { decideTransformArguments, type SentAmong } from './argument-decisions.ts'
import { notRestorable, type RestorabilityVerdict } from './output-classes.ts'

import { type ActionField, actionFieldsOf, type RestorabilityFailure } from './program-actions.ts'

/** A property of a row that stands in an action, and whether it comes back from there. */
export type RestorabilityUnit = RestorabilityVerdict & {
  readonly resourceId: MasterDataResourceId
  /** Absent for a resource that is an action itself. */
  readonly actionProperty?: KvxPropertyName
  readonly sourceCoordinate: RowSourceCoordinate
  readonly sourcePropertyId: PropertyId
  /** Absent when the type has no such property any more. */
  readonly sourcePropertyName?: PropertyName | undefined
  /** Absent where the resource writes the request itself. */
  readonly transformParameterName?: TransformParameterName
}

const unitsOfResources = new WeakChainCache<Result<readonly RestorabilityUnit[], RestorabilityFailure>>()

/** For the rows that the resource reads, its own and those above. */
export function analyzeResourceRestorability(
  bound: ProjectPackage,
  resource: MasterDataResource,
  catalog: Catalog,
): Result<readonly RestorabilityUnit[], RestorabilityFailure> {
  if (bound.pkg.masterDataResources.get(resource.id) !== resource) {
    return invariantViolation(`Invariant violation: the resource ${resource.id} does not belong to ${bound.pkg.id}`)
  }
  return cachedComputeWeakChain(unitsOfResources, [bound.project.structure, resource, catalog], bound.pkg.id, () =>
    Result.map(actionFieldsOf(bound, resource, catalog), (fields) =>
      fields.flatMap((field) => unitsOfField(field, resource, rowsStandOf(field, resource, bound))),
    ),
  )
}

/** Elements that have rows of their own are these rows. Others belong to the row of the resource above them. */
function rowsStandOf(
  { actionProperty }: ActionField,
  { parent, ownMountPath, rowSelection }: MasterDataResource,
  { pkg }: ProjectPackage,
): SentAmong['rowsStand'] {
  if (actionProperty !== undefined || ownMountPath === undefined) return 'alone'
  const parentId = ParentRef.parentId(parent)
  const above = parentId && pkg.masterDataResources.get(parentId)
  const mountAbove = above && pkg.masterDataResources.resolveEffectiveMountPath(above)
  const isSameRow = mountAbove !== undefined && MountPath.equals(mountAbove, ownMountPath)
  return isSameRow && MasterDataRowSelection.fanoutOf(rowSelection) === undefined ? 'alone' : 'byActions'
}

function unitsOfField(
  { actionProperty, calls, hasStoredActions, fromAbove }: ActionField,
  { id: resourceId }: MasterDataResource,
  rowsStand: SentAmong['rowsStand'],
): readonly RestorabilityUnit[] {
  const field = { resourceId, ...(actionProperty === undefined ? {} : { actionProperty }) }
  const ofRows = calls.flatMap(({ call, rows, isTransform }, index) => {
    if (rows === undefined) return []
    const others = calls.filter((_, other) => other !== index).map((other) => other.call)
    return decideTransformArguments(call, { others, rowsStand, isOptional: false }).map(
      ({ propertyId, parameterName, ...verdict }): RestorabilityUnit => ({
        ...(hasStoredActions ? notRestorable({ kind: 'storedActionsFirst' }) : verdict),
        ...field,
        sourceCoordinate: rows.coordinate,
        sourcePropertyId: propertyId,
        sourcePropertyName: rows.properties.byId.get(propertyId)?.name,
        ...(isTransform ? { transformParameterName: parameterName } : {}),
      }),
    )
  })
  const ofRowsAbove = fromAbove.map(
    ({ rows, propertyId }): RestorabilityUnit => ({
      ...notRestorable({ kind: 'takenFromAbove' }),
      ...field,
      sourceCoordinate: rows.coordinate,
      sourcePropertyId: propertyId,
      sourcePropertyName: rows.properties.byId.get(propertyId)?.name,
    }),
  )
  return [...ofRows, ...ofRowsAbove]
}
