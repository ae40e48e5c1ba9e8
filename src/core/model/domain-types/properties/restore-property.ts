import { DelegatedActionCollection } from '#core/model/domain-types/actions/delegated-action.ts'
import { DomainTypeSort } from '#core/model/domain-types/domain-type-sort.ts'
import { restoreOptionalKey } from '#core/model/domain-types/identity/composite-key-mode.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { LocalizedDisplay } from '#core/values/types/localized-display.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import {
  DeclaredProperties,
  type DomainPropertyType,
  DomainTypeProperty,
  elementSchemaOf,
  type InlineElementSchema,
} from './property-tree.ts'

export type PropertyReading = {
  /** "restore" takes stored properties as they are; "create" and "update" check the new ones of an edit. */
  readonly mode: 'restore' | 'create' | 'update'
  /** Element schemas hold properties, which may hold element schemas: the depth is bounded. */
  readonly traversal: NestedTreeTraversal
}

const restoring = (): PropertyReading => ({ mode: 'restore', traversal: new NestedTreeTraversal() })

const PROPERTY_FIELDS = ['id', 'name', 'localizedDisplay', 'type', 'requirement', 'bindingHint']
const SCHEMA_FIELDS = [
  'name',
  'localizedDisplay',
  'idLocalizedDisplay',
  'declared',
  'elementKey',
  'delegatedActions',
  'sort',
]

/** `current` holds the properties that an update may continue. */
export function propertyOf(
  json: unknown,
  reading = restoring(),
  current = DeclaredProperties.empty(),
): Result<DomainTypeProperty, RestoreError> {
  const refusal = RestoreError.unlessClosedObject(json, 'domain type property', PROPERTY_FIELDS)
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  const bindingHint = RestoreError.oneOfAt(['bindingHint'], fields.bindingHint, BindingHint.kinds, 'binding hint')
  if (bindingHint.kind === 'failure') return bindingHint
  const id = RestoreError.parseAt(['id'], fields.id, PropertyId)
  if (id.kind === 'failure') return id
  const previous = current.get(id.value)
  const definition = Result.combine({
    name: () => RestoreError.parseAt(['name'], fields.name, PropertyName),
    localizedDisplay: () => displayAt('localizedDisplay', fields),
    requirement: () => RestoreError.at(['requirement'], Requirement.restore(fields.requirement)),
    type: () => RestoreError.at(['type'], propertyTypeOf(fields.type, reading, previous?.type)),
  })
  if (definition.kind === 'failure') return definition
  const property: DomainTypeProperty = { id: id.value, ...definition.value, bindingHint: bindingHint.value }
  if (reading.mode === 'restore') return Result.success(property)
  if (reading.mode === 'update' && previous !== undefined) {
    return Result.success(DomainTypeProperty.withDefinition(previous, property))
  }
  return RestoreError.rejected([], json, DomainTypeProperty.create(property))
}

export function propertyTypeOf(
  json: unknown,
  reading = restoring(),
  previous?: DomainPropertyType,
): Result<DomainPropertyType, RestoreError> {
  const refusal = RestoreError.unlessObject(json, 'property type')
  if (refusal) return refusal
  const { kind, elementType } = RestoreError.fieldsOf(json)
  if (kind !== 'list') return PropertyType.restore(json)
  const listRefusal = RestoreError.unlessOnlyFields(json, ['kind', 'elementType'])
  if (listRefusal) return listRefusal
  const notObject = RestoreError.unlessObject(elementType, 'list element type')
  if (notObject) return RestoreError.at(['elementType'], notObject)
  const element = RestoreError.fieldsOf(elementType)
  if (element.kind !== 'inlineElement') return PropertyType.restore(json)
  const elementRefusal = RestoreError.unlessOnlyFields(element, ['kind', 'schema'])
  if (elementRefusal) return RestoreError.at(['elementType'], elementRefusal)
  const schema =
    element.schema === null
      ? Result.success(null)
      : restoreInlineElementSchema(element.schema, reading, previous && elementSchemaOf(previous))
  return Result.map(RestoreError.at(['elementType', 'schema'], schema), (restored) => ({
    kind,
    elementType: { kind: 'inlineElement', schema: restored },
  }))
}

export function restoreDeclaredProperties(
  json: unknown,
  reading = restoring(),
  current = DeclaredProperties.empty(),
): Result<DeclaredProperties, RestoreError> {
  const properties = RestoreError.traverseArray([], json, (property) => propertyOf(property, reading, current))
  return properties.kind === 'failure' ? properties : RestoreError.at([], DeclaredProperties.from(properties.value))
}

function restoreInlineElementSchema(
  json: unknown,
  { mode, traversal }: PropertyReading,
  previous: InlineElementSchema | undefined,
): Result<InlineElementSchema, RestoreError> {
  const refusal = RestoreError.unlessClosedObject(json, 'inline element schema', SCHEMA_FIELDS)
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return traversal.visit(
    fields,
    ({ kind }) => RestoreError.invalidValue([], kind),
    (inner) =>
      Result.combine({
        name: () => RestoreError.parseAt(['name'], fields.name, DomainTypeName),
        localizedDisplay: () => displayAt('localizedDisplay', fields),
        idLocalizedDisplay: () => displayAt('idLocalizedDisplay', fields),
        declared: () =>
          RestoreError.at(
            ['declared'],
            restoreDeclaredProperties(fields.declared, { mode, traversal: inner }, previous?.declared),
          ),
        elementKey: () => RestoreError.at(['elementKey'], restoreOptionalKey(fields.elementKey)),
        delegatedActions: () =>
          RestoreError.at(['delegatedActions'], DelegatedActionCollection.restore(fields.delegatedActions)),
        sort: () => RestoreError.at(['sort'], DomainTypeSort.restore(fields.sort)),
      }),
  )
}

/** A missing display is empty. */
export const displayAt = (
  name: 'localizedDisplay' | 'idLocalizedDisplay',
  fields: Readonly<Record<string, unknown>>,
): Result<LocalizedDisplay, RestoreError> =>
  RestoreError.rejected([name], fields[name], LocalizedDisplay.create(fields[name]))
