import type { Catalog } from '#core/catalog/catalog.ts'
import { isDynamicCatalogKeyName } from '#core/catalog/catalog-queries.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { KeyProperties } from '#core/editing/bindings/key-compatibility.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KeyBindingState } from '#core/rows/binding-analysis/choices/key-bindings.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import { freeName } from '#core/values/names/suggested-names.ts'

/** By the field that holds the key. */
export type KeyStates = ReadonlyMap<KvxPropertyName, KeyBindingState>

/**
 * The keys that a master data resource of the model has of its own; those of its parents come from the resources above.
 * Where the backend needs none, as for an object inside another, people still know the resource by its name.
 */
export function ownKeysOf(catalog: Catalog, location: KvxResourceLocation): readonly ModelKey[] {
  const model = catalog.getModelFor(location)
  if (model === undefined || model.keys.length > 0) {
    return model?.keys.filter(({ fieldName }) => !isDynamicCatalogKeyName(fieldName)) ?? []
  }
  const name = model.getProperty(NAME)
  const isNamed = name?.requirement.kind === 'always' && CatalogTypeParser.scalarPrimitive(name.parsedType) === 'string'
  return isNamed ? [{ externalName: NAME, fieldName: NAME, parsedType: name.parsedType }] : []
}

const NAME = KvxPropertyName.trusted('name')

/** With rows, the properties that can hold the keys, their id for the last one; without rows a name that is free. */
export const proposeKeys = ({
  keys,
  location,
  structure,
  above = [],
  properties,
  wantedName,
}: {
  readonly keys: readonly ModelKey[]
  readonly location: KvxResourceLocation
  readonly structure: ProjectStructure
  /** The resource below which it is to stand, and those above that; none for a namespace. */
  readonly above?: readonly MasterDataResource[]
  /** Of the rows that the resource is to read. */
  readonly properties?: KeyProperties | undefined
  /** What something refers to already. */
  readonly wantedName?: string | undefined
}): KeyStates =>
  new Map(
    keys.flatMap((key): readonly (readonly [KvxPropertyName, KeyBindingState])[] => {
      const property = proposedProperty(key, key === keys.at(-1), properties)
      if (property !== undefined) return [[key.fieldName, property]]
      const isText = (CatalogTypeParser.scalarPrimitive(key.parsedType) ?? 'string') === 'string'
      if (properties !== undefined || !isText) return []
      const wanted = key === keys.at(-1) ? wantedName : undefined
      const value = wanted ?? freeKeyName(key.fieldName, location, { structure, above })
      return [[key.fieldName, { kind: 'static', value }]]
    }),
  )

/** The namespace gives its name. Other keys may be left out; then the data of all entries is meant. */
export const proposeUserDataKeys = ({
  keys,
  root,
  catalog,
  properties,
}: {
  readonly keys: readonly ModelKey[]
  /** The namespace in which the data stands. */
  readonly root: MasterDataResource | undefined
  readonly catalog: Catalog
  readonly properties?: KeyProperties | undefined
}): KeyStates =>
  new Map(
    keys.map((key): readonly [KvxPropertyName, KeyBindingState] => {
      const rootKey =
        root && ownKeysOf(catalog, root.location).find(({ externalName }) => externalName === key.externalName)
      const binding = rootKey && root?.declaredBindings.getPreferredByParameterName(rootKey.fieldName)
      if (binding?.kind === 'static' && typeof binding.value === 'string') {
        return [key.fieldName, { kind: 'static', value: binding.value }]
      }
      return [key.fieldName, proposedProperty(key, key === keys.at(-1), properties) ?? { kind: 'skip' }]
    }),
  )

/** The keys with what was chosen for them. One whose property others have deleted meanwhile is open again. */
export const chosenKeys = (proposed: KeyStates, chosen: KeyStates, properties: KeyProperties | undefined): KeyStates =>
  new Map(
    Array.from(new Map([...proposed, ...chosen])).filter(
      ([field, state]) =>
        state.kind !== 'domainProperty' || properties?.get(field)?.some(({ id }) => id === state.propertyId),
    ),
  )

/** The one called like the key, for the last key the id, else the only one. */
function proposedProperty(
  { fieldName, externalName }: ModelKey,
  isLast: boolean,
  properties: KeyProperties | undefined,
): KeyBindingState | undefined {
  const fitting = properties?.get(fieldName) ?? []
  const property =
    fitting.find(({ name }) => name.toLowerCase() === externalName.toLowerCase()) ??
    (isLast ? fitting.find(DomainTypeProperty.isIdProperty) : undefined) ??
    (fitting.length === 1 ? fitting[0] : undefined)
  return property && { kind: 'domainProperty', propertyId: property.id }
}

/** Two namespaces of one name would be one on the backend, whatever packages they stand in. */
function freeKeyName(
  field: KvxPropertyName,
  location: KvxResourceLocation,
  { structure, above }: { readonly structure: ProjectStructure; readonly above: readonly MasterDataResource[] },
): string {
  const taken = new Set(
    structure.toArray().flatMap(({ masterDataResources }) =>
      masterDataResources.toArray().flatMap((resource) => {
        const binding = resource.declaredBindings.getPreferredByParameterName(field)
        const isSameModel = KvxResourceLocation.equals(resource.location, location)
        return isSameModel && binding?.kind === 'static' ? [binding.value] : []
      }),
    ),
  )
  return freeName(ownName(location, above), (name) => taken.has(name))
}

/** "inventory › mainInventory": what is called like the resource around it can't be told from it. */
function ownName({ service, modelName }: KvxResourceLocation, above: readonly MasterDataResource[]): string {
  if (above.length === 0) return service
  const name = modelName.replace(/Model$/, '')
  const isTaken = above.some(({ declaredBindings }) =>
    declaredBindings.toArray().some((binding) => binding.kind === 'static' && binding.value === lowerFirst(name)),
  )
  return isTaken ? `main${name}` : lowerFirst(name)
}
