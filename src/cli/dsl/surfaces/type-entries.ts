import type {
  SurfaceDelegatedAction,
  SurfaceInlineSchema,
  SurfaceParameters,
  SurfacePropertyDetails,
  SurfaceType,
  SurfaceUiComponents,
} from '#cli/dsl/references/surface-document.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { requireCompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { exposedDelegatedActionParameters } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { collectHostMountedResources } from '#core/model/compiled-types/host-mounted-resources.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import { classifySortKey } from '#core/model/domain-types/properties/held-properties.ts'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { componentsOfTarget, type PackageComponent } from '#core/model/project/target-components.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { UiButtonActionItem } from '#core/model/ui-components/component-item.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { sortedMap, unlessEmpty } from './surface-maps.ts'
import { type NamingPackage, typeTextIn } from './transform-signatures.ts'

/** One package, as its surface tells of it. */
export type SurfacePackage = NamingPackage & {
  readonly catalog: Catalog
  /** What surfaces call the resources of all packages, by package and id. */
  readonly resourceNameOf: (packageId: string, resourceId: string) => string | undefined
  readonly handlersOf: (type: PackageTypeKey) => readonly string[] | undefined
}

export function typeSurfaceEntry(surface: SurfacePackage, resolution: TypeResolution): SurfaceType {
  const { project, pkg, catalog, handlersOf } = surface
  const { declaration, resolved, canonicalType = declaration } = resolution
  const generatedHandlers = handlersOf(declaration)
  const snapshot = requireCompiledSnapshot(projectSnapshotReaderFor(project, catalog), pkg, declaration.domainTypeId)
  const fixedId = resolved.fixedInstanceId()
  const properties = resolved.effectiveProperties.ordered.filter(({ id }) => id !== RESERVED_ID)
  return {
    id: declaration.domainTypeId,
    singleEntry: resolved.identity.singleEntry,
    ...(fixedId.kind === 'fixed' && { singleEntryRowId: fixedId.id }),
    shippedRowIds: pkg.authoredInstances
      .getByType(canonicalType)
      .toArray()
      .map(({ id }) => id)
      .sort(),
    canonicalPackageId: canonicalType.packageId,
    canonicalTypeId: canonicalType.domainTypeId,
    ...present('delegatedActions', delegatedActionsOf(snapshot)),
    ...present('inlineSchemas', inlineSchemasOf(surface, resolution, properties, [])),
    ...sortSurface(resolved),
    ...(generatedHandlers && { generatedHandlers }),
    mountedBy: mountedBy(surface, resolution),
    uiComponents: uiComponentListing(
      componentsOfTarget(project, resolution, []),
      resolved.delegatedActions.map(({ authored }) => authored),
    ),
    properties: idsByName(properties),
    propertyDetails: sortedMap(properties.map((property) => [property.name, detailsOf(surface, property)])),
  }
}

const present = <Name extends string, Item extends object>(name: Name, map: Item) =>
  (unlessEmpty(map) === undefined ? {} : { [name]: map }) as { readonly [N in Name]?: Item }

const idsByName = (properties: readonly DomainTypeProperty[]) => sortedMap(properties.map(({ name, id }) => [name, id]))

const detailsOf = (surface: SurfacePackage, property: DomainTypeProperty): SurfacePropertyDetails => ({
  type: typeTextIn(surface)(property.type),
  required: Requirement.isAlwaysRequired(property.requirement),
  bindingHint: property.bindingHint,
})

const delegatedActionsOf = ({ resolvedDelegatedActions }: CompiledSnapshot) =>
  sortedMap(
    resolvedDelegatedActions.map((action): [string, SurfaceDelegatedAction] => {
      const { methodName, targetResource, targetActionKey } = action.authored
      const isBlocked = action.kind !== 'resolved' || action.methodNameCollisions.length > 0
      const isUnresolved =
        action.kind === 'resolved' && action.parameterClassification.some(({ kind }) => kind === 'unresolvable')
      const parameters: SurfaceParameters = sortedMap(
        exposedDelegatedActionParameters(action).map(({ parameterName, parsedType, required }) => [
          parameterName,
          { type: parsedType.typeString, required },
        ]),
      )
      return [methodName, { targetResource, targetActionKey, ...(!isBlocked && !isUnresolved && { parameters }) }]
    }),
  )

const inlineSchemasOf = (
  surface: SurfacePackage,
  resolution: TypeResolution,
  properties: readonly DomainTypeProperty[],
  path: readonly PropertyId[],
) =>
  sortedMap(
    properties.flatMap(({ id, name, type }): [string, SurfaceInlineSchema][] => {
      const schema = elementSchemaOf(type)
      return schema === undefined ? [] : [[name, inlineSchemaSurfaceEntry(surface, resolution, schema, [...path, id])]]
    }),
  )

/** `path` leads from the type to the list of these records. */
function inlineSchemaSurfaceEntry(
  surface: SurfacePackage,
  resolution: TypeResolution,
  { declared, elementKey, delegatedActions }: InlineElementSchema,
  path: readonly PropertyId[],
): SurfaceInlineSchema {
  const properties = declared.toArray()
  const names = new Map(properties.map(({ id, name }) => [id, name]))
  const actions = delegatedActions.toArray()
  return {
    properties: sortedMap([['id', RESERVED_ID], ...properties.map(({ name, id }): [string, string] => [name, id])]),
    elementKey: elementKey?.map((id) => names.get(id) ?? id) ?? null,
    ...present(
      'delegatedActions',
      sortedMap(
        actions.map(({ methodName, targetResource, targetActionKey }): [string, SurfaceDelegatedAction] => [
          methodName,
          { targetResource, targetActionKey },
        ]),
      ),
    ),
    ...present('inlineSchemas', inlineSchemasOf(surface, resolution, properties, path)),
    uiComponents: uiComponentListing(componentsOfTarget(surface.project, resolution, path), actions),
  }
}

/** Left out for the order that rows have anyway, and for one that no property can give. */
function sortSurface({
  sort,
  effectiveProperties,
}: Pick<TypeResolution['resolved'], 'sort' | 'effectiveProperties'>): Pick<SurfaceType, 'sort'> {
  const { direction } = sort
  if (sort.kind === 'id') return direction === 'asc' ? {} : { sort: { key: null, direction } }
  if (classifySortKey(effectiveProperties, sort.propertyId) !== 'sortable') return {}
  const property =
    effectiveProperties.byId.get(sort.propertyId) ??
    invariantViolation(`Programming invariant violated: sortable key ${sort.propertyId} is not effective`)
  return { sort: { key: property.name, direction } }
}

/** Resources of other packages stand behind the ids of these. */
function mountedBy({ project, pkg, resourceNameOf }: SurfacePackage, resolution: TypeResolution): readonly string[] {
  const bound = bindPackage(project, pkg)
  const names = collectHostMountedResources(bound, resolution).flatMap(({ identity }) => {
    const { sourcePackageId, resourceId } = identity
    const name = resourceNameOf(sourcePackageId, resourceId)
    if (name === undefined) return []
    return [sourcePackageId === pkg.id ? name : `${sourcePackageId}:${name}`]
  })
  return names.sort()
}

/** A later item takes the place of an earlier one with the same class name. */
function uiComponentListing(
  components: readonly PackageComponent[],
  delegatedActions: readonly DelegatedAction[],
): SurfaceUiComponents {
  const methods = new Map(delegatedActions.map(({ stableKey, methodName }) => [stableKey, methodName]))
  const items = components.flatMap(({ packageId, definition }) =>
    Array.from(definition.items.values(), (item): [string, SurfaceUiComponents[string]] => {
      const { kind, name, componentClassName } = item
      const target = item.kind === 'buttonAction' ? Result.valueOrUndefined(UiButtonActionItem.target(item)) : undefined
      const method = target && methods.get(ExternalResourceRef.actionKey(target.targetResource, target.targetActionKey))
      return [componentClassName, { kind, name, packageId, ...(method !== undefined && { method }) }]
    }),
  )
  return sortedMap(new Map(items))
}
