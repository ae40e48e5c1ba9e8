/*
 * Models the properties that domain types and inline elements declare, together with their edits
 * and stored forms. The model is recursive: a property may be a list of inline elements, whose
 * schema holds a `DeclaredProperties` collection of further properties, so renaming a package and
 * writing a snapshot both descend through it. Edits return new values and hand back the previous
 * object where nothing changed. That identity matters, because the effective properties of an
 * element schema are remembered by the schema object. Loading through `from` tolerates faults in
 * names, while `addNew` and `replace` refuse to bring in new ones.
 */
import {
  DelegatedActionCollection,
  type DelegatedActionDto,
} from '#core/model/domain-types/actions/delegated-action.ts'
import {
  DomainTypeError,
  type InvalidDomainTypeStructure,
  type PropertyNameError,
} from '#core/model/domain-types/domain-type-error.ts'
import { DomainTypeSort, type DomainTypeSortDto } from '#core/model/domain-types/domain-type-sort.ts'
import { Collection, EditableCollection } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { reordered } from '#core/values/collections/list-change.ts'
import { reorderByKeys } from '#core/values/collections/ordered-map.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { type PackageId, type PropertyId, RESERVED_ID, RESERVED_PROPERTY_NAME } from '#core/values/names/identifiers.ts'
import { upperFirst } from '#core/values/names/letter-case.ts'
import { DomainTypeName, type PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'
import { LocalizedDisplay, type LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { typeRefusalError } from './binding-hint-policy.ts'

/** A property of a domain type or of an inline element. */
export type DomainTypeProperty = {
  /**
   * The identity of the property among its siblings; `withDefinition` keeps it while everything
   * else may change.
   */
  readonly id: PropertyId
  readonly name: PropertyName
  readonly type: DomainPropertyType
  readonly requirement: Requirement
  /**
   * Has to suit the type. `create` checks this, whereas `DeclaredProperties.from` accepts a
   * property whose hint does not fit.
   */
  readonly bindingHint: BindingHint
  readonly localizedDisplay: LocalizedDisplay
}

/** Inline elements bring their schema along, which declares properties in turn. */
export type DomainPropertyType = PropertyType<InlineElementSchema>

/** What a domain type and the schema of inline elements have in common. */
export type AuthoredObjectSchema = {
  readonly name: DomainTypeName
  readonly localizedDisplay: LocalizedDisplay
  readonly declared: DeclaredProperties
  readonly delegatedActions: DelegatedActionCollection
  readonly sort: DomainTypeSort
}

/** The type of the elements that a list property holds in place. */
export type InlineElementSchema = AuthoredObjectSchema & {
  /**
   * The display of the id property, which `effectiveProperties` puts before the declared ones.
   */
  readonly idLocalizedDisplay: LocalizedDisplay
  /** Properties whose values make up an element's id; absent until they are chosen. */
  readonly elementKey?: readonly PropertyId[]
}

/** Stored forms; an empty display is left out. */
type DomainTypePropertyDto = Omit<DomainTypeProperty, 'type' | 'localizedDisplay'> & {
  readonly type: PropertyType<InlineElementSchemaDto>
  readonly localizedDisplay?: LocalizedDisplayDto
}

export type AuthoredObjectSchemaDto = {
  readonly name: DomainTypeName
  readonly localizedDisplay?: LocalizedDisplayDto
  readonly declared: readonly DomainTypePropertyDto[]
  readonly delegatedActions: readonly DelegatedActionDto[]
  readonly sort: DomainTypeSortDto
}

type InlineElementSchemaDto = AuthoredObjectSchemaDto & {
  readonly idLocalizedDisplay?: LocalizedDisplayDto
  /**
   * The stored form always has this member and writes null for a key that is not chosen, where the
   * model leaves it absent.
   */
  readonly elementKey: readonly PropertyId[] | null
}

/** The properties by which rows and elements are read. */
export type EffectiveProperties = {
  /**
   * Names may repeat here for an inline element schema, since
   * `InlineElementSchema.effectiveProperties` filters nothing out.
   */
  readonly ordered: readonly DomainTypeProperty[]
  readonly byId: ReadonlyMap<PropertyId, DomainTypeProperty>
}

export const DomainTypeProperty = {
  /** The property that holds the id of a row or an element. */
  ofId: (localizedDisplay: LocalizedDisplay): DomainTypeProperty => ({
    id: RESERVED_ID,
    name: RESERVED_PROPERTY_NAME,
    type: PropertyType.primitive('string'),
    requirement: Requirement.always(),
    bindingHint: 'none',
    localizedDisplay,
  }),

  /** A new property, refused when no type could declare it. */
  create(property: DomainTypeProperty): Result<DomainTypeProperty, InvalidDomainTypeStructure> {
    const { id, name } = property
    // The id property is supplied from elsewhere and not declared, so a declared property with its
    // id counts as a duplicate. Whether the name is free among siblings cannot be told here;
    // `addNew` checks that.
    if (id === RESERVED_ID) {
      return Result.failure(DomainTypeError.structural({ code: 'duplicatePropertyId', propertyId: id }))
    }
    if (DomainTypeProperty.isReservedName(name)) {
      return Result.failure(DomainTypeError.structural({ code: 'reservedPropertyName', propertyName: name }))
    }
    const refusal = typeRefusalError(property.type, property.bindingHint, name)
    return refusal === undefined ? Result.success(property) : Result.failure(DomainTypeError.structural(refusal))
  },

  isIdProperty: ({ id }: DomainTypeProperty): boolean => id === RESERVED_ID,

  isReservedName: (name: string): boolean => name === RESERVED_PROPERTY_NAME,

  /** Keeps what is equal to before, so that answers remembered for an element schema stay. */
  withDefinition(property: DomainTypeProperty, definition: Omit<DomainTypeProperty, 'id'>): DomainTypeProperty {
    // Type, requirement and display are compared by their stored forms, so a definition rebuilt
    // with equal content still yields the old objects. The id comes from the property and cannot
    // be edited.
    const edited: DomainTypeProperty = {
      id: property.id,
      name: definition.name,
      type: previousIfEqual(property.type, definition.type, typeToDto),
      requirement: previousIfEqual(property.requirement, definition.requirement, (requirement) => requirement),
      bindingHint: definition.bindingHint,
      localizedDisplay: previousIfEqual(property.localizedDisplay, definition.localizedDisplay, ({ texts }) => texts),
    }
    // Comparing by reference is enough at this point, because `previousIfEqual` has already put
    // the old object in the place of an equal one.
    const isSame =
      edited.name === property.name &&
      edited.type === property.type &&
      edited.requirement === property.requirement &&
      edited.bindingHint === property.bindingHint &&
      edited.localizedDisplay === property.localizedDisplay
    return isSame ? property : edited
  },

  // Looks for the package only inside the schema of inline elements; a property of another type
  // comes back as it is.
  renamePackageId(
    property: DomainTypeProperty,
    oldId: PackageId,
    newId: PackageId,
  ): Result<DomainTypeProperty, DuplicateError> {
    const schema = elementSchemaOf(property.type)
    if (schema === undefined) return Result.success(property)
    // The recursion runs through the schema to its declared properties and back to this method. An
    // unchanged schema returns as the same object, and then the property does too.
    return Result.map(AuthoredObjectSchema.renamePackageId(schema, oldId, newId), (renamed) =>
      renamed === schema
        ? property
        : { ...property, type: { kind: 'list', elementType: { kind: 'inlineElement', schema: renamed } } },
    )
  },

  // Members are picked one by one so that an empty display is left out and the schema inside the
  // type is converted as well.
  toSnapshotDto: ({
    id,
    name,
    localizedDisplay,
    type,
    requirement,
    bindingHint,
  }: DomainTypeProperty): DomainTypePropertyDto => ({
    id,
    name,
    ...displayMembers({ localizedDisplay }),
    type: typeToDto(type),
    requirement,
    bindingHint,
  }),
}

/** The schema of a list of inline elements, once it is written. */
export const elementSchemaOf = (type: DomainPropertyType): InlineElementSchema | undefined =>
  PropertyType.isInlineElementList(type) ? (type.elementType.schema ?? undefined) : undefined

/**
 * Shared by building, adding, replacing and removing, so that a clash of ids or an unknown id
 * gives the same error in each of them.
 */
const PROPERTY_RULES = {
  keyOf: ({ id }: DomainTypeProperty): PropertyId => id,
  duplicateError: ({ id }: DomainTypeProperty): InvalidDomainTypeStructure =>
    DomainTypeError.structural({ code: 'duplicatePropertyId', propertyId: id }),
  missingError: (id: PropertyId): NotFoundError => CoreError.notFound('Property', id),
}

/** The properties that a type or schema declares itself, in authored order. */
export class DeclaredProperties extends EditableCollection<PropertyId, DomainTypeProperty, DeclaredProperties> {
  /**
   * One shared instance serves for all collections that `empty` and `from` give without
   * properties, so those are identical by reference.
   */
  static readonly #empty = new DeclaredProperties(new Map())

  /**
   * Built on the first call of `nameErrorOf` that needs it and then kept for the life of this
   * instance.
   */
  #firstByName: ReadonlyMap<PropertyName, DomainTypeProperty> | undefined

  static empty(): DeclaredProperties {
    return DeclaredProperties.#empty
  }

  /** Names may repeat, since they are mended in the editor; ids may not, since rows and bindings refer to them. */
  static from(properties: Iterable<DomainTypeProperty>): Result<DeclaredProperties, InvalidDomainTypeStructure> {
    // Copied first because the input is read twice, and an iterator would be used up after the
    // search for the id property.
    const items = [...properties]
    const reserved = items.find(DomainTypeProperty.isIdProperty)
    if (reserved !== undefined) return Result.failure(PROPERTY_RULES.duplicateError(reserved))
    // Unique ids are checked here; repeated names pass and are reported later by `nameErrorOf`.
    return Collection.buildUnique({
      items,
      ...PROPERTY_RULES,
      build: (byId) => (byId.size === 0 ? DeclaredProperties.empty() : new DeclaredProperties(byId)),
    })
  }

  protected override regenerate(byId: ReadonlyMap<PropertyId, DomainTypeProperty>): DeclaredProperties {
    return new DeclaredProperties(byId)
  }

  /** The first property of a name keeps it. */
  nameErrorOf({ id, name }: DomainTypeProperty): PropertyNameError | undefined {
    if (DomainTypeProperty.isReservedName(name)) return { code: 'reservedPropertyName', propertyName: name }
    // Reversed because a later entry of a Map overwrites an earlier one with the same key. If `x`
    // and then `y` are both named `cost`, `y` is entered first and `x` replaces it, so the first
    // property in authored order holds the name.
    this.#firstByName ??= new Map(
      this.toArray()
        .map((property) => [property.name, property] as const)
        .reverse(),
    )
    const holder = this.#firstByName.get(name)
    // Compared by id and not by reference, so an edited copy of the holder does not clash with
    // itself. A name that nobody here holds is no error either.
    return holder === undefined || holder.id === id ? undefined : { code: 'duplicatePropertyName', propertyName: name }
  }

  /**
   * The name is checked before the id, so a property that clashes in both is refused for its name.
   */
  addNew(property: DomainTypeProperty): Result<DeclaredProperties, InvalidDomainTypeStructure> {
    return Result.flatMap(this.#admitName(property), () => this.addUnique(property, PROPERTY_RULES))
  }

  /** A property may keep a name that it shares with another one, but not take such a name. */
  replace(property: DomainTypeProperty): Result<DeclaredProperties, InvalidDomainTypeStructure | NotFoundError> {
    const previous = this.get(property.id)
    // The unchanged name skips the check, which lets someone edit the type or display of a
    // property while its name is still a duplicate. For an unknown id there is no previous name,
    // so the name is checked before the id is looked up.
    const admitted = previous?.name === property.name ? Result.success() : this.#admitName(property)
    return Result.flatMap(admitted, () => this.replaceUnique(property, PROPERTY_RULES))
  }

  remove(id: PropertyId): Result<DeclaredProperties, NotFoundError> {
    return this.removeExisting(id, PROPERTY_RULES.missingError)
  }

  /** Those that `movable` lists take the places of each other; what the order does not name follows its neighbour. */
  inOrder(order: readonly PropertyId[], movable: readonly PropertyId[]): DeclaredProperties {
    // Ids that are not declared here are dropped, for instance inherited ones or the id property.
    const moving = new Set(movable.filter((id) => this.has(id)))
    // The Set removes repeated ids from the requested order, so that no property is asked to fill
    // two places.
    const next = reordered(
      [...moving],
      [...new Set(order)].filter((id) => moving.has(id)),
    ).values()
    // Walks the current places: a movable id gives its place to the next one of the new order, any
    // other id stays put. With `a`, `b`, `c`, of which `a` and `c` are movable, the order `c`, `a`
    // gives `c`, `b`, `a`.
    const keys = Array.from(this.keys(), (id) => (moving.has(id) ? (next.next().value ?? id) : id))
    const byId = Result.unwrapInvariant(reorderByKeys(this.byKey, keys), 'each property keeps one place')
    // The same map means that nothing moved, and keeping the instance lets callers detect that by
    // reference.
    return byId === this.byKey ? this : this.regenerate(byId)
  }

  /**
   * Stricter than `nameErrorOf`: a clash with any other property is refused, wherever it stands in
   * the order. Leaving out the property's own id keeps it from clashing with the version that it
   * replaces.
   */
  #admitName({ id, name }: DomainTypeProperty): Result<undefined, InvalidDomainTypeStructure> {
    if (DomainTypeProperty.isReservedName(name)) {
      return Result.failure(DomainTypeError.structural({ code: 'reservedPropertyName', propertyName: name }))
    }
    return this.some((other) => other.name === name && other.id !== id)
      ? Result.failure(DomainTypeError.structural({ code: 'duplicatePropertyName', propertyName: name }))
      : Result.success()
  }

  renamePackageId(oldId: PackageId, newId: PackageId): Result<DeclaredProperties, DuplicateError> {
    const renamed = Result.traverse(this, (property) => DomainTypeProperty.renamePackageId(property, oldId, newId))
    // Ids and order stay the same, so the new map can be built without checking for duplicates
    // again. If each property came back as the same object, the collection does too.
    return Result.map(renamed, (properties) =>
      properties.every((property) => this.get(property.id) === property)
        ? this
        : new DeclaredProperties(new Map(properties.map((property) => [property.id, property]))),
    )
  }

  toSnapshotDto(): readonly DomainTypePropertyDto[] {
    return this.toArray().map(DomainTypeProperty.toSnapshotDto)
  }
}

export const AuthoredObjectSchema = {
  /** Nothing when neither the properties nor the actions name the package. */
  renamedMembers(
    { declared, delegatedActions }: AuthoredObjectSchema,
    oldId: PackageId,
    newId: PackageId,
  ): Result<Pick<AuthoredObjectSchema, 'declared' | 'delegatedActions'> | undefined, DuplicateError> {
    const renamed = Result.combine({
      declared: () => declared.renamePackageId(oldId, newId),
      delegatedActions: () => delegatedActions.renamePackageId(oldId, newId),
    })
    // Undefined tells the caller to keep its own object. This relies on both collections returning
    // themselves when the rename does not touch them.
    return Result.map(renamed, (members) =>
      members.declared === declared && members.delegatedActions === delegatedActions ? undefined : members,
    )
  },

  // Generic so that the members of the concrete schema, such as `elementKey`, survive the copy.
  renamePackageId: <Schema extends AuthoredObjectSchema>(
    schema: Schema,
    oldId: PackageId,
    newId: PackageId,
  ): Result<Schema, DuplicateError> =>
    Result.map(AuthoredObjectSchema.renamedMembers(schema, oldId, newId), (members) =>
      members === undefined ? schema : { ...schema, ...members },
    ),

  authoredSnapshotMetadata: ({ name, localizedDisplay }: AuthoredObjectSchema) => ({
    name,
    ...displayMembers({ localizedDisplay }),
  }),

  // Kept apart from the metadata so that a schema can write members of its own in between, as
  // inline elements do with `elementKey`.
  authoredSnapshotMembers: ({ declared, delegatedActions, sort }: AuthoredObjectSchema) => ({
    declared: declared.toSnapshotDto(),
    delegatedActions: delegatedActions.toSnapshotDto(),
    sort: DomainTypeSort.toSnapshotDto(sort),
  }),
}

/** A list of inline elements has a schema as soon as it is needed. */
export const emptyElementSchema = (listName: PropertyName): InlineElementSchema => ({
  name: DomainTypeName.trusted(upperFirst(listName)),
  localizedDisplay: LocalizedDisplay.empty,
  idLocalizedDisplay: LocalizedDisplay.empty,
  declared: DeclaredProperties.empty(),
  delegatedActions: DelegatedActionCollection.empty(),
  sort: DomainTypeSort.byId(),
})

/**
 * Keyed by the schema object, so an equal copy would be computed afresh. Being weak, the map does
 * not keep a discarded schema alive.
 */
const effectiveOfSchema = new WeakMap<InlineElementSchema, EffectiveProperties>()

export const InlineElementSchema = {
  /** The id property, then the declared ones. */
  effectiveProperties: (schema: InlineElementSchema): EffectiveProperties =>
    cachedCompute(effectiveOfSchema, schema, () => {
      // The id property is made from the schema's id display and is not stored among the declared
      // ones, which refuse its id.
      const ordered = [DomainTypeProperty.ofId(schema.idLocalizedDisplay), ...schema.declared]
      return { ordered, byId: new Map(ordered.map((property) => [property.id, property])) }
    }),

  // Calls back into the declared properties, so lists nested in the elements are written out to
  // their full depth.
  toSnapshotDto: (schema: InlineElementSchema): InlineElementSchemaDto => ({
    ...AuthoredObjectSchema.authoredSnapshotMetadata(schema),
    ...displayMembers({ idLocalizedDisplay: schema.idLocalizedDisplay }),
    elementKey: schema.elementKey ?? null,
    ...AuthoredObjectSchema.authoredSnapshotMembers(schema),
  }),
}

/**
 * Both are optional so that a caller can pass the one it has; an absent display is treated like an
 * empty one and adds no member.
 */
type Displays = { readonly localizedDisplay?: LocalizedDisplay; readonly idLocalizedDisplay?: LocalizedDisplay }

/** The stored displays; an empty one is left out. */
export const displayMembers = ({
  localizedDisplay = LocalizedDisplay.empty,
  idLocalizedDisplay = LocalizedDisplay.empty,
}: Displays): { readonly [Member in keyof Displays]: LocalizedDisplayDto } => ({
  ...(localizedDisplay.isEmpty ? {} : { localizedDisplay: localizedDisplay.toSnapshotDto() }),
  ...(idLocalizedDisplay.isEmpty ? {} : { idLocalizedDisplay: idLocalizedDisplay.toSnapshotDto() }),
})

/**
 * Only a list of inline elements holds model objects that need converting; any other type is
 * already its own stored form.
 */
const typeToDto = (type: DomainPropertyType): DomainTypePropertyDto['type'] => {
  if (!PropertyType.isInlineElementList(type)) return type
  // A null schema, for a list whose elements are not described yet, is written as null and not
  // replaced by an empty one.
  const { schema } = type.elementType
  return {
    kind: 'list',
    elementType: { kind: 'inlineElement', schema: schema === null ? null : InlineElementSchema.toSnapshotDto(schema) },
  }
}

/**
 * Returns `previous` itself on equality, not merely an equal value. Callers compare the result by
 * reference, so returning `next` would make each edit look like a change and lose what is
 * remembered for a schema.
 */
function previousIfEqual<T>(previous: T, next: T, toStored: (value: T) => unknown): T {
  if (previous === next) return previous
  // Compares the canonical text of the stored forms, since model objects such as collections and
  // displays are built anew and differ by reference even with the same content.
  return DomainFingerprint.canonicalize(toStored(previous)) === DomainFingerprint.canonicalize(toStored(next))
    ? previous
    : next
}
