/*
 * Translates the row scope of a master data resource into the stored selection, with ids in place
 * of the types, property and ancestor it names. Scopes of the kinds allRows and fkFanout give a
 * selection alone; the remaining kind also returns the owner of its reference property. A property
 * or child type that cannot be found pushes an error and gives an empty result, so the record is
 * built without a selection.
 */
import { type RowScopeSpec, resourceOf, type TypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { RowScopePropertyOwner } from '#cli/dsl/records/built-package.ts'
import { resolveResourceReference } from '#cli/dsl/references/resource-references.ts'
import { entryOfType, publishedFactsOfType } from '#cli/dsl/references/type-entries.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'

type RowScopeSelection = {
  readonly selection?: StoredRecord
  /** Which type declares the reference of a matched scope. */
  readonly owner?: RowScopePropertyOwner
}

/** Which rows of its mount a resource takes. */
export function rowScopeSelection(
  context: BuildContext,
  scope: RowScopeSpec | undefined,
  resourceId: string,
): RowScopeSelection {
  if (scope === undefined) return {}
  if (scope.kind === 'allRows') return { selection: { kind: scope.kind } }
  if (scope.kind === 'fkFanout') return fanout(context, scope, resourceId)
  const place = `masterDataResource[${resourceId}].rowScope`
  const { kind, refType, property, ancestor, direction } = scope
  const owned = ownedProperty(context, refType, property)
  // Checked before the ancestor is resolved, so with an unknown property the ancestor is not
  // looked at.
  if (owned === undefined) {
    const problem = `ref property "${refType.name}.${property}" is not published by a declared owner`
    context.errors.push({ kind: 'invalidBindingValue', context: `${place}: ${problem}` })
    return {}
  }
  const ancestorResource = resolveResourceReference(context, resourceOf(ancestor), `${place}.ancestor`)
  const { owner, propertyId } = owned
  return { selection: { kind, ancestorResourceId: ancestorResource.resourceId, direction, propertyId }, owner }
}

type OwnedProperty = { readonly owner: RowScopePropertyOwner; readonly propertyId: string }

/** A property that an overlay inherits belongs to the type that the overlay extends. */
function ownedProperty(context: BuildContext, type: TypeDefinition, name: string): OwnedProperty | undefined {
  // A dependency's type skips the local entries and goes straight to its published facts.
  const entry = type.kind === 'dependencyDomainType' ? undefined : entryOfType(context, type)
  const declared = entry?.propertyIdByName.get(name)
  // What the entry declares comes first. If an overlay adds "b" to a type that publishes "a", then
  // "b" has a local owner and "a" has the dependency as owner.
  if (entry !== undefined && declared !== undefined) {
    return { owner: { kind: 'local', typeId: entry.id }, propertyId: declared }
  }
  // A local type extends nothing, so a name it does not declare is unknown.
  if (type.kind === 'localDomainType') return undefined
  const { source, publishedProperties } = publishedFactsOfType(type)
  const { directSourcePackageId: packageId, directSourceTypeId: typeId } = source
  // The package must be among the dependencies of the context. Object.hasOwn keeps names such as
  // "toString", which plain objects inherit, from passing as published properties.
  if (!context.dependencyIds.has(packageId) || !Object.hasOwn(publishedProperties, name)) return undefined
  const propertyId = publishedProperties[name]
  return propertyId === undefined ? undefined : { owner: { kind: 'dependency', packageId, typeId }, propertyId }
}

function fanout(
  context: BuildContext,
  { kind, childType, fkProperty }: Extract<RowScopeSpec, { kind: 'fkFanout' }>,
  resourceId: string,
): RowScopeSelection {
  const entry = entryOfType(context, childType)
  // Declared properties win over published ones. Either way the selection carries the entry's id,
  // and no owner is returned.
  const fkPropertyId = entry?.propertyIdByName.get(fkProperty) ?? entry?.publishedProperties.get(fkProperty)
  if (entry !== undefined && fkPropertyId !== undefined) {
    return { selection: { kind, childDomainTypeId: entry.id, fkPropertyId } }
  }
  // Without an entry the property could not be looked up at all, so the reason then names the type
  // and not the property.
  context.errors.push({
    kind: 'invalidElementSource',
    resourceId,
    childTypeName: childType.name,
    fkPropertyName: fkProperty,
    reason: entry === undefined ? 'unknownChildType' : 'unknownFkProperty',
  })
  return {}
}
