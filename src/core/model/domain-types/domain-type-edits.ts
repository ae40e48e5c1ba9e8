import type { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import {
  type AuthoredObjectSchema,
  type DeclaredProperties,
  type DomainTypeProperty,
  elementSchemaOf,
  emptyElementSchema,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { DomainType } from './domain-type.ts'
import type { InvalidDomainTypeStructure } from './domain-type-error.ts'
import { DomainTypeSort } from './domain-type-sort.ts'

/** Absent fields stay. */
export const updateMetadata = (
  type: DomainType,
  { name = type.name, singleEntry = type.singleEntry }: { name?: DomainTypeName; singleEntry?: boolean },
): DomainType => withMembers(type, { name, singleEntry })

export const setLocalizedDisplay = (type: DomainType, localizedDisplay: LocalizedDisplay): DomainType =>
  withMembers(type, { localizedDisplay })

export const setSort = <Schema extends AuthoredObjectSchema>(schema: Schema, sort: DomainTypeSort): Schema =>
  DomainTypeSort.equals(schema.sort, sort) ? schema : { ...schema, sort }

/** Types and the elements of their lists are edited by the same functions. */
export const addProperty = <Schema extends AuthoredObjectSchema>(
  schema: Schema,
  property: DomainTypeProperty,
): Result<Schema, InvalidDomainTypeStructure> => withDeclared(schema, schema.declared.addNew(property))

export const replaceProperty = <Schema extends AuthoredObjectSchema>(
  schema: Schema,
  property: DomainTypeProperty,
): Result<Schema, InvalidDomainTypeStructure | NotFoundError> => withDeclared(schema, schema.declared.replace(property))

/** `movable` are those that the editor shows; the others keep their places. */
export const reorderProperties = <Schema extends AuthoredObjectSchema>(
  schema: Schema,
  newOrder: readonly PropertyId[],
  movable: readonly PropertyId[] = [...schema.declared.keys()],
): Schema => {
  const declared = schema.declared.inOrder(newOrder, movable)
  return declared === schema.declared ? schema : { ...schema, declared }
}

/** Takes the property out of the key as well, and rows that were sorted by it are sorted by their ids. */
export function removeProperty(type: DomainType, id: PropertyId): Result<DomainType, NotFoundError> {
  return Result.map(withoutProperty(type, id), (edited): DomainType => {
    if (edited.kind === 'local')
      return { ...edited, compositeKey: edited.compositeKey && without(edited.compositeKey, id) }
    const { compositeKeyMode: mode, actionPropertyTransforms } = edited
    return {
      ...edited,
      compositeKeyMode: mode.kind === 'override' ? { ...mode, members: without(mode.members, id) } : mode,
      actionPropertyTransforms: actionPropertyTransforms.withRemovedKeys([id]),
    }
  })
}

export const removeElementProperty = (
  schema: InlineElementSchema,
  id: PropertyId,
): Result<InlineElementSchema, NotFoundError> =>
  Result.map(withoutProperty(schema, id), (edited) => ({
    ...edited,
    ...(edited.elementKey && { elementKey: without(edited.elementKey, id) }),
  }))

export const addDelegatedAction = (type: DomainType, action: DelegatedAction): Result<DomainType, DuplicateError> =>
  Result.map(type.delegatedActions.addNew(action), (delegatedActions) => withMembers(type, { delegatedActions }))

export const replaceDelegatedAction = (
  type: DomainType,
  stableKey: string,
  action: DelegatedAction,
): Result<DomainType, DuplicateError> =>
  Result.map(type.delegatedActions.replace(stableKey, action), (delegatedActions) =>
    withMembers(type, { delegatedActions }),
  )

export const removeDelegatedAction = (type: DomainType, stableKey: string): DomainType =>
  withMembers(type, { delegatedActions: type.delegatedActions.withRemovedKeys([stableKey]) })

/** Edits the schema of a list inside the type, or inside the elements of another such list. */
export function editElementSchema<E>(
  type: DomainType,
  propertyPath: readonly [PropertyId, ...PropertyId[]],
  edit: (schema: InlineElementSchema) => Result<InlineElementSchema, E>,
): Result<DomainType, E | NotFoundError> {
  const editAt = (declared: DeclaredProperties, [id, ...further]: readonly PropertyId[]): Edited<E> => {
    const list = id && declared.get(id)
    if (!list || !PropertyType.isInlineElementList(list.type))
      return Result.failure(CoreError.notFound('Property', id ?? ''))
    const schema = elementSchemaOf(list.type) ?? emptyElementSchema(list.name)
    const edited =
      further.length === 0
        ? edit(schema)
        : Result.map(editAt(schema.declared, further), (inner) => withMembers(schema, { declared: inner }))
    return Result.map(edited, (next) =>
      next === elementSchemaOf(list.type)
        ? declared
        : declared.withUpserted(
            { ...list, type: { kind: 'list', elementType: { kind: 'inlineElement', schema: next } } },
            list.id,
          ),
    )
  }
  return Result.map(editAt(type.declared, propertyPath), (declared) => withMembers(type, { declared }))
}

type Edited<E> = Result<DeclaredProperties, E | NotFoundError>

const withDeclared = <Schema extends AuthoredObjectSchema, E>(
  schema: Schema,
  edited: Result<DeclaredProperties, E>,
): Result<Schema, E> =>
  Result.map(edited, (declared) => (declared === schema.declared ? schema : { ...schema, declared }))

const withoutProperty = <Schema extends AuthoredObjectSchema>(
  schema: Schema,
  id: PropertyId,
): Result<Schema, NotFoundError> =>
  Result.map(withDeclared(schema, schema.declared.remove(id)), (edited) => {
    const { sort } = edited
    return sort.kind === 'property' && sort.propertyId === id ? { ...edited, sort: DomainTypeSort.byId() } : edited
  })

const without = (members: readonly PropertyId[], id: PropertyId): readonly PropertyId[] =>
  members.filter((member) => member !== id)
