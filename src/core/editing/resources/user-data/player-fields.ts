/*
 * Turns the form schema of a record's model into fields, and pairs each field with the properties,
 * lists and memberships that could take its value. What depends on the rows is gathered once; each
 * slot is then sorted by its schema type, and inner models go through the same sorting again. A
 * resource without rows still gets its fields, only with nothing offered from rows. The result
 * carries all that is needed to tell afterwards whether a field can be read, so that question
 * needs no catalog.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { type FormField, getInnerModelFormFields, getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import type { ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MembershipQuestion } from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { type DecodedList, decodedLists } from './decode-targets.ts'
import { keyProjectionTargets } from './key-projections.ts'
import { membershipTargets, type OfferedMembership } from './membership-targets.ts'
import { playerRowsOf, propertiesTaking } from './player-rows.ts'
import { keysInRecord } from './record-keys.ts'
import { type ZuqKeyTargetOption, zuqKeyTargets } from './zuq-ref-targets.ts'

type FieldChoices = {
  /** Goes into a property as it is. */
  readonly value: { readonly targets: readonly DomainTypeProperty[] }
  /** The record is found by it, and it can be written back. */
  readonly key: { readonly targets: readonly DomainTypeProperty[] }
  readonly object: { readonly members: readonly PlayerField[] }
  /** A list of single values, which may name rows. */
  readonly list: { readonly targets: readonly DomainTypeProperty[]; readonly memberships: readonly OfferedMembership[] }
  readonly records: {
    readonly elements: readonly FormField[]
    readonly targets: readonly DomainTypeProperty[]
    readonly lists: readonly DecodedList[]
  }
  readonly actions: { readonly category: ActionCategory; readonly lists: readonly DecodedList[] }
  /** The name of a resource, which can be taken apart. */
  readonly name: { readonly type: ZuqRefSchemaType; readonly targets: readonly ZuqKeyTargetOption[] }
}

/** A field of a player's record, with what the rows offer to it. */
export type PlayerField<Kind extends keyof FieldChoices = keyof FieldChoices> = {
  /**
   * Indexing the mapped type by `Kind` makes a union with one member per kind. A switch on `kind`
   * therefore narrows a field to its own choices, and `PlayerField<'list'>` names a single member.
   */
  [Each in Kind]: {
    readonly kind: Each
    readonly slot: FormField
    readonly path: BindingParameterPath
  } & FieldChoices[Each]
}[Kind]

/** In the order of the model, which the catalog must have. What the resource binds has no say in it. */
export function playerFields(question: MembershipQuestion, model: ModelCatalog): readonly PlayerField[] {
  const { bound, catalog, resource } = question
  const schema = getModelFormSchema({ catalog, ...resource.location, mode: 'userData' })
  const rows = playerRowsOf(resource, bound)
  const lists = rows === undefined ? [] : decodedLists(rows, bound)
  const names = rows === undefined ? [] : zuqKeyTargets(rows, bound)
  // Only top-level slots are compared with these names. A member of an inner model that shares its
  // name with a key stays an ordinary field.
  const keyNames = new Set(keysInRecord(model).map(({ fieldName }) => fieldName))

  const fieldOf = (slot: FormField, path: BindingParameterPath): PlayerField => {
    const { type } = slot
    const place = { slot, path }
    // Only plain lists and single values use this result. The other kinds take their offers from
    // elsewhere.
    const targets = propertiesTaking(type, rows?.properties ?? [])
    switch (type.kind) {
      case 'innerModel': {
        // Members are sorted by the same rules, at any depth, and their paths grow from the path
        // of the object.
        const members = getInnerModelFormFields(catalog, type).map((member) =>
          fieldOf(member, BindingParameterPath.child(path, member.name)),
        )
        return { ...place, kind: 'object', members }
      }
      case 'modelArray': {
        const { elementService: service, elementModel: modelName, elementProperties: properties } = type
        const element = { service, modelName, properties }
        // The targets here are not filtered by type: every changeable property is offered, but
        // only when the mount is local. The lists do not depend on that.
        return {
          ...place,
          kind: 'records',
          elements: getInnerModelFormFields(catalog, element),
          targets: rows?.mountPath.kind === 'local' ? rows.properties : [],
          lists,
        }
      }
      case 'array': {
        // An element type with an action category makes the field an action list, which goes only
        // into decoded lists. Without a category it is a plain list, which may also mark rows.
        const category = PropertyType.actionCategory(type.elementType)
        return category === undefined
          ? { ...place, kind: 'list', targets, memberships: membershipTargets(question, slot.name) }
          : { ...place, kind: 'actions', category, lists }
      }
      case 'zuqRef':
        // Its own name only repeats the keys of the record.
        return { ...place, kind: 'name', type, targets: type.model === model.name ? [] : names }
      default:
        return { ...place, kind: 'value', targets }
    }
  }
  // A failed schema gives no fields instead of an error, so it looks like a model without any.
  if (schema.kind === 'failure') return []
  return schema.value.flatMap((slot): readonly PlayerField[] => {
    if (slot.isCurrentUser) return []
    const path = BindingParameterPath.trusted(slot.name)
    // Being a key is decided before the type is looked at, so a key never becomes a `value` or a
    // `name`.
    if (!keyNames.has(slot.name)) return [fieldOf(slot, path)]
    const targets = rows === undefined ? [] : keyProjectionTargets(slot.name, { model, catalog, rows })
    return [{ kind: 'key', slot, path, targets }]
  })
}

/** Whether the rows take anything of the field. */
export function canBeRead(field: PlayerField): boolean {
  switch (field.kind) {
    case 'object':
      // One readable member is enough, however deep it lies; an object without members cannot be
      // read.
      return field.members.some(canBeRead)
    case 'list':
      return field.targets.length > 0 || field.memberships.length > 0
    case 'records':
      return field.targets.length > 0 || field.lists.length > 0
    case 'actions':
      return field.lists.length > 0
    default:
      // Keys, values and names have targets alone. A name that repeats the record's own keys got
      // an empty list above, so it ends here as not readable.
      return field.targets.length > 0
  }
}
