import type {
  InlineSchemaDefinition,
  PropertyRecord,
  PropertyTypeSpec,
  TypeDefinition,
} from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltElementSchema, BuiltProperty, BuiltPropertyType } from '#cli/dsl/records/built-package.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import {
  NO_PROPERTIES,
  type PropertySlots,
  resolvePropertySlot,
  sortedNames,
} from '#cli/dsl/references/property-slots.ts'
import { canonicalTypeOf, entryOfType, publishedFactsOfType } from '#cli/dsl/references/type-entries.ts'
import type { DomainTypeSortDto } from '#core/model/domain-types/domain-type-sort.ts'
import {
  DomainTypeId,
  identifiersBehind,
  PropertyId,
  RESERVED_ID,
  RESERVED_PROPERTY_NAME,
} from '#core/values/names/identifiers.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import type { ElementType } from '#core/values/types/property-type.ts'
import { delegatedActionRecords } from './delegated-actions.ts'
import { storedDisplay } from './stored-values.ts'

type Properties = { readonly [name: string]: PropertyRecord | undefined }
type Displays = ReadonlyMap<string, LocalizedDisplayDto | undefined>

/** Where properties are declared: a type, or the records of a list inside it. */
type PropertyOwner = {
  /** Names of the type and of the lists that lead here, joined by full stops. */
  readonly scope: string
  readonly properties: Properties
  readonly idByName: ReadonlyMap<string, PropertyId>
  readonly displays: Displays
}

type DrawnProperties = {
  readonly scope: string
  readonly properties: Properties
  /** The parts of a row's id stand in the order of their properties' ids. */
  readonly key?: readonly string[] | undefined
  /** Of properties that the type has from elsewhere. */
  readonly inheritedIds?: Iterable<string>
}

/** Draws the id of each property: first for the members of the key, then as they are written. */
export function drawPropertyIds(
  { ids }: BuildContext,
  { scope, properties, key = [], inheritedIds = [] }: DrawnProperties,
): ReadonlyMap<string, PropertyId> {
  const draw = identifiersBehind(PropertyId, Array.from(inheritedIds, PropertyId.trusted))
  // "id" is what every row has anyway.
  const declared = Object.keys(properties).filter(
    (name) => name !== RESERVED_PROPERTY_NAME && properties[name] !== undefined,
  )
  const members = key.filter((name) => declared.includes(name))
  return new Map(
    Array.from(new Set([...members, ...declared]), (name) => [name, ids?.propertyId(scope, name, draw) ?? draw()]),
  )
}

/** What is said about properties by their names, beside them. An overlay has no display of its own for the id. */
export function displaysByName(
  context: BuildContext,
  owner: { readonly scope: string; readonly properties: Properties; readonly hasIdDisplay: boolean },
  written: { readonly [name: string]: unknown } = {},
): Displays {
  const names = new Map(Object.entries(owner.properties))
  const displays = new Map<string, LocalizedDisplayDto | undefined>()
  for (const [name, display] of Object.entries(written)) {
    if (display === undefined) continue
    if (!names.has(name) && !(owner.hasIdDisplay && name === RESERVED_PROPERTY_NAME)) {
      context.errors.push({
        kind: 'unresolvedPropertySlot',
        typeName: owner.scope,
        slot: `localizedProperties key (own properties${owner.hasIdDisplay ? ' and id' : ''} only)`,
        written: name,
        declaredProperties: sortedNames(names),
        publishedProperties: [],
      })
    }
    displays.set(name, storedDisplay(context, display, `${owner.scope}.localizedProperties.${name}`))
  }
  return displays
}

export function propertyRecords(context: BuildContext, owner: PropertyOwner): readonly BuiltProperty[] {
  return Object.entries(owner.properties).flatMap(([name, property]): readonly BuiltProperty[] => {
    if (property === undefined) return []
    const id = owner.idByName.get(name)
    if (id === undefined) {
      context.errors.push({ kind: 'reservedPropertyName', typeName: owner.scope, propertyName: name })
      return []
    }
    const place = { scope: owner.scope, name, id }
    const localizedDisplay = owner.displays.has(name)
      ? owner.displays.get(name)
      : storedDisplay(context, property.localizedDisplay, `${owner.scope}.${name}`)
    return [
      {
        id,
        name,
        ...(localizedDisplay !== undefined && { localizedDisplay }),
        type: propertyType(context, property.type, place),
        requirement: property.requirement,
        bindingHint: property.bindingHint ?? 'none',
      },
    ]
  })
}

type PropertyPlace = { readonly scope: string; readonly name: string; readonly id: PropertyId }

function propertyType(context: BuildContext, type: PropertyTypeSpec, place: PropertyPlace): BuiltPropertyType {
  if (type.kind === 'localizedString') return { kind: type.kind }
  if (type.kind !== 'list') return elementType(context, type, place)
  const element = type.elementType
  if (element.kind === 'inlineElement') {
    const schema = elementSchema(context, element.schema, `${place.scope}.${place.name}`)
    return { kind: 'list', elementType: { kind: 'inlineElement', schema } }
  }
  if (element.kind !== 'list' && element.kind !== 'localizedString') {
    return { kind: 'list', elementType: elementType(context, element, place) }
  }
  const path = `domainTypes.${place.scope}.${place.name}`
  const message = `a list cannot hold ${element.kind === 'list' ? 'lists' : 'localized texts'}: put them into records`
  context.errors.push({ kind: 'schemaValidation', path, message })
  return { kind: 'list', elementType: { kind: 'primitive', primitiveType: 'string' } }
}

function elementType(
  context: BuildContext,
  type: Exclude<PropertyTypeSpec, { kind: 'list' | 'localizedString' }>,
  place: PropertyPlace,
): ElementType {
  switch (type.kind) {
    case 'primitive':
      return { kind: type.kind, primitiveType: type.primitiveType }
    case 'enum':
      return { kind: type.kind, values: [...type.values] }
    case 'ref':
    case 'inline': {
      const target = namedTarget(context, type.target)
      if (type.kind === 'inline' && target.type !== undefined) context.inlineTypeByPropertyId.set(place.id, target.type)
      if (target.id === undefined) {
        const { scope: typeName, name: propertyName } = place
        context.errors.push({ kind: 'invalidRefTarget', typeName, propertyName, targetType: target.name })
        return { kind: type.kind }
      }
      if (target.type !== undefined && target.type.kind !== 'localDomainType') {
        const { directSourcePackageId } = publishedFactsOfType(target.type).source
        requireDependency(context, directSourcePackageId, `${place.scope}.${place.name}`)
      }
      return { kind: type.kind, targetTypeId: target.id }
    }
    default:
      return { kind: type.kind }
  }
}

type NamedTarget = { readonly name: string; readonly type?: TypeDefinition; readonly id?: DomainTypeId }

/** References name the type at the root of all overlays: to it belong the rows. */
export function namedTarget(context: BuildContext, target: TypeDefinition | string): NamedTarget {
  if (typeof target === 'string') {
    const entry = context.domainTypeByName.get(target)
    if (entry !== undefined) return namedTarget(context, entry.def)
    return target.startsWith(TYPE_ID_PREFIX) ? { name: target, id: DomainTypeId.trusted(target) } : { name: target }
  }
  const isKnown = target.kind === 'dependencyDomainType' || entryOfType(context, target) !== undefined
  const id = isKnown ? DomainTypeId.trusted(canonicalTypeOf(context, target).domainTypeId) : undefined
  return { name: target.name, type: target, ...(id !== undefined && { id }) }
}

const TYPE_ID_PREFIX = 'dt_'

function elementSchema(context: BuildContext, definition: InlineSchemaDefinition, scope: string): BuiltElementSchema {
  const { token, name, spec } = definition
  if (context.usedInlineSchemas.has(token)) {
    const problem = `Inline schema ${JSON.stringify(name)} is attached to more than one host property`
    context.errors.push({ kind: 'invalidBindingValue', context: problem })
  }
  context.usedInlineSchemas.add(token)
  const { properties } = spec
  const idByName = drawPropertyIds(context, { scope, properties, key: spec.elementKey })
  const slots: PropertySlots = { typeName: scope, declared: idByName, published: NO_PROPERTIES }
  const displays = displaysByName(context, { scope, properties, hasIdDisplay: true }, spec.localizedProperties)
  const localizedDisplay = storedDisplay(context, spec.localizedDisplay, `${scope}.localizedDisplay`)
  const idLocalizedDisplay = displays.get(RESERVED_PROPERTY_NAME)
  return {
    name,
    ...(localizedDisplay !== undefined && { localizedDisplay }),
    ...(idLocalizedDisplay !== undefined && { idLocalizedDisplay }),
    declared: propertyRecords(context, { scope, properties, idByName, displays }),
    elementKey:
      spec.elementKey?.map((member) => resolvePropertySlot(context, slots, member, 'elementKey member')) ?? null,
    delegatedActions: delegatedActionRecords(context, Object.entries(spec.delegatedActions ?? {}), slots),
    sort: sortRecord(context, slots, spec.sort),
  }
}

/** Without a key things are sorted by their ids, which have no key of their own. */
export function sortRecord(
  context: BuildContext,
  slots: PropertySlots,
  sort: { readonly key: string; readonly direction?: 'asc' | 'desc' } | undefined,
): DomainTypeSortDto {
  const key = sort === undefined ? RESERVED_ID : resolvePropertySlot(context, slots, sort.key, 'sort.key')
  return { key: key === RESERVED_ID ? null : PropertyId.trusted(key), direction: sort?.direction ?? 'asc' }
}
