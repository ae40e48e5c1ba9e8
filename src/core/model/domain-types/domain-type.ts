/*
 * Models a declaration of a domain type as a union of a local type and an overlay, told apart by
 * `kind`. Both share the fields of an authored object schema, and the operations let
 * `AuthoredObjectSchema` handle that shared part before they treat what only one kind has. Values
 * are readonly: a rename returns a new object, or the same one when nothing changed. The snapshot
 * form replaces collections and maps with plain arrays and records. The `empty` factories give the
 * starting state of each kind.
 */
import { TransformCall } from '#core/model/bindings/transform-invocation.ts'
import {
  type ActionPropertyTransform,
  ActionPropertyTransformCollection,
} from '#core/model/domain-types/actions/action-property-transform.ts'
import { DelegatedAction, DelegatedActionCollection } from '#core/model/domain-types/actions/delegated-action.ts'
import { OverlayCompositeKeyMode } from '#core/model/domain-types/identity/composite-key-mode.ts'
import {
  AuthoredObjectSchema,
  type AuthoredObjectSchemaDto,
  DeclaredProperties,
  DomainTypeProperty,
  displayMembers,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DuplicateError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedDisplay, type LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { DomainTypeSort } from './domain-type-sort.ts'

/** What every declaration of a domain type states. */
export type DomainTypeCommonFields = AuthoredObjectSchema & {
  readonly id: DomainTypeId
  /** The type has exactly one row, whose id follows from the type's name. */
  readonly singleEntry: boolean
}

/** A record type of the game that the package introduces. */
export type LocalDomainType = DomainTypeCommonFields & {
  readonly kind: 'local'
  /**
   * Held apart from `declared`, so even a type that declares no properties has it.
   */
  readonly idProperty: DomainTypeProperty
  /** Properties whose values make up the id of a row, in key order. */
  readonly compositeKey?: readonly PropertyId[]
}

/** What the package adds to a type that a dependency declares. */
export type OverlayDomainType = DomainTypeCommonFields & {
  readonly kind: 'overlay'
  /**
   * Points to the extended declaration by package and type. It can carry a package id, so a rename
   * has to cover it as well as the shared schema.
   */
  readonly source: PackageTypeKey
  readonly actionPropertyTransforms: ActionPropertyTransformCollection
  /**
   * Takes the place of the optional `compositeKey` of a local type, because an overlay must tell
   * taking over the source's key from deciding to have none.
   */
  readonly compositeKeyMode: OverlayCompositeKeyMode
  /** The names under which the overlay shows properties of its source. */
  readonly renamedInheritedProperties: ReadonlyMap<PropertyId, PropertyName>
}

/** One declaration of a domain type. */
export type DomainType = LocalDomainType | OverlayDomainType

type DomainTypeCommonDto = AuthoredObjectSchemaDto & { readonly id: DomainTypeId; readonly singleEntry: boolean }

/** Stored form. */
export type DomainTypeDto =
  | (DomainTypeCommonDto & {
      readonly kind: 'local'
      /**
       * The only part of the id property that is stored.
       */
      readonly idLocalizedDisplay?: LocalizedDisplayDto
      /**
       * Null states that there is no key. An undefined field would vanish from JSON, while null
       * stays and is read back by `restoreOptionalKey` as no key.
       */
      readonly compositeKey: readonly PropertyId[] | null
    })
  | (DomainTypeCommonDto & {
      readonly kind: 'overlay'
      readonly source: PackageTypeKey
      readonly actionPropertyTransforms: readonly ActionPropertyTransform[]
      readonly compositeKeyMode: OverlayCompositeKeyMode
      /**
       * A plain record, since `JSON.stringify` writes a `Map` as an empty object and the names
       * would be lost.
       */
      readonly renamedInheritedProperties: Readonly<Record<PropertyId, PropertyName>>
    })

export const DomainType = {
  isLocal: (type: DomainType): type is LocalDomainType => type.kind === 'local',

  isOverlay: (type: DomainType): type is OverlayDomainType => type.kind === 'overlay',

  /** Refused when the new id gives two delegated actions one key. */
  renamePackageId(type: DomainType, oldId: PackageId, newId: PackageId): Result<DomainType, DuplicateError> {
    // Covers the part that both kinds share, including actions nested in inline elements, and it
    // is the step that can fail on a duplicate.
    const renamed = AuthoredObjectSchema.renamePackageId(type, oldId, newId)
    // A local type has no source and no transforms, so the shared rename is already its full
    // result. The check also narrows the value to an overlay for the lines below.
    if (renamed.kind === 'failure' || renamed.value.kind === 'local') return renamed
    const overlay = renamed.value
    const source = PackageTypeKey.renamePackageId(overlay.source, oldId, newId)
    const actionPropertyTransforms = overlay.actionPropertyTransforms.renamePackageId(oldId, newId)
    // Compares by reference, which relies on both renames returning their input when the old id
    // does not occur. If one returned an equal copy, an unchanged overlay would come back as a new
    // object.
    const isSame = source === overlay.source && actionPropertyTransforms === overlay.actionPropertyTransforms
    // Spreads the overlay that already went through the shared rename, not the `type` argument.
    // Spreading `type` would bring back the old package id in the properties and actions.
    return isSame ? renamed : Result.success({ ...overlay, source, actionPropertyTransforms })
  },

  // Builds the stored form field by field. `JSON.stringify` follows the order in which fields are
  // added, so moving one changes the text of the snapshot even though the data is equal.
  toSnapshotDto(type: DomainType): DomainTypeDto {
    const { id, singleEntry } = type
    const metadata = AuthoredObjectSchema.authoredSnapshotMetadata(type)
    const members = AuthoredObjectSchema.authoredSnapshotMembers(type)
    if (type.kind === 'local') {
      const idDisplay = displayMembers({ idLocalizedDisplay: type.idProperty.localizedDisplay })
      // Only a missing key becomes null. A key with an empty member list is written as an empty
      // list, though `IdentitySpec` counts both as no key.
      const compositeKey = type.compositeKey ?? null
      return { kind: 'local', id, ...metadata, ...idDisplay, singleEntry, ...members, compositeKey }
    }
    return {
      kind: 'overlay',
      id,
      ...metadata,
      singleEntry,
      source: type.source,
      ...members,
      actionPropertyTransforms: type.actionPropertyTransforms.toArray(),
      compositeKeyMode: type.compositeKeyMode,
      renamedInheritedProperties: Object.fromEntries(type.renamedInheritedProperties),
    }
  },
}

/**
 * Creates the smallest local type: no properties, no actions, no key, not a single entry, and
 * sorted by id.
 */
export const LocalDomainType = {
  /** A type that declares nothing yet. */
  empty: ({ id, name }: { readonly id: DomainTypeId; readonly name: DomainTypeName }): LocalDomainType => ({
    kind: 'local',
    id,
    name,
    localizedDisplay: LocalizedDisplay.empty,
    idProperty: DomainTypeProperty.ofId(LocalizedDisplay.empty),
    singleEntry: false,
    declared: DeclaredProperties.empty(),
    delegatedActions: DelegatedActionCollection.empty(),
    sort: DomainTypeSort.byId(),
  }),
}

/**
 * Creates an overlay that leaves its source as it is: the key is inherited and no property is
 * renamed.
 */
export const OverlayDomainType = {
  /** An overlay that adds nothing yet. */
  empty: ({
    id,
    name,
    source,
  }: {
    /**
     * The overlay has an id and a name of its own; `source` alone links it to the type that it
     * extends.
     */
    readonly id: DomainTypeId
    readonly name: DomainTypeName
    readonly source: PackageTypeKey
  }): OverlayDomainType => ({
    kind: 'overlay',
    id,
    name,
    localizedDisplay: LocalizedDisplay.empty,
    singleEntry: false,
    source,
    declared: DeclaredProperties.empty(),
    actionPropertyTransforms: ActionPropertyTransformCollection.empty(),
    delegatedActions: DelegatedActionCollection.empty(),
    sort: DomainTypeSort.byId(),
    compositeKeyMode: OverlayCompositeKeyMode.inherit(),
    renamedInheritedProperties: new Map(),
  }),
}

/** Properties that the actions of a type or element schema read, once for each place that reads them. */
export function iterateDirectActionReferencedPropertyIds(
  owner: DomainType | InlineElementSchema,
): readonly PropertyId[] {
  // Parameter overrides exist on every kind of owner, so they are read before the owner is told
  // apart.
  const overridden = owner.delegatedActions
    .toArray()
    .flatMap(({ parameterOverrides }) => parameterOverrides.flatMap(DelegatedAction.parameterOverridePropertyIds))
  // An element schema has no `kind` field, so its presence must be tested before its value is
  // read. Element schemas and local types have no property transforms, and the overrides are their
  // whole answer.
  if (!('kind' in owner) || owner.kind === 'local') return overridden
  // Walks the arguments of each transform call depth first, so a property read inside a nested
  // call is found too. Arguments from any other source add nothing.
  const transformed = owner.actionPropertyTransforms
    .toArray()
    .flatMap(({ invocation }) => TransformCall.argumentsDepthFirst(invocation))
    .flatMap(({ source }) => (source.kind === 'domainProperty' ? [source.propertyId] : []))
  // Repeats are kept on purpose of counting: a property read by one override and by one transform
  // is listed twice. Callers that need distinct ids have to deduplicate.
  return [...overridden, ...transformed]
}
