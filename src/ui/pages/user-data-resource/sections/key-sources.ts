import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyKeyBinding } from '#core/model/bindings/user-data/domain-property-key-binding.ts'
import { DomainPropertyBinding, type ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

const KEY_SOURCES = ['domainProperty', 'domainPropertyKey', 'static', 'skip'] as const

/** From where a player's record has a key: a property, a text made of one, a fixed value, or nowhere. */
export type KeySource = (typeof KEY_SOURCES)[number]

type KeyField = Pick<PlayerField<'key'>, 'slot' | 'path'>

/** The rows of the resource, with the properties that fit the key. */
type KeyRows = { readonly mountPath: MountPath | undefined; readonly properties: readonly DomainTypeProperty[] }

export const isTextKey = (type: CatalogSchemaType): boolean =>
  type.kind === 'keyRef' || (type.kind === 'primitive' && type.primitiveType === 'string')

export const keySourceOf = (binding: ValueBinding | undefined): KeySource =>
  binding === undefined ? 'skip' : (KEY_SOURCES.find((source) => source === binding.kind) ?? 'static')

/** Something can stand only behind a text. */
export const propertiesForKey = (
  source: 'domainProperty' | 'domainPropertyKey',
  properties: readonly DomainTypeProperty[],
): readonly DomainTypeProperty[] =>
  source === 'domainProperty'
    ? properties
    : properties.filter(
        ({ id, type }) =>
          DomainPropertyKeyBinding.acceptsSourcePropertyId(id) &&
          DomainPropertyKeyBinding.acceptsSourcePropertyType(type),
      )

/** The key from another source: the first property that fits, or a value that is still to be entered. */
export function keyFrom(
  source: KeySource,
  { slot, path }: KeyField,
  { mountPath, properties }: KeyRows,
): ValueBinding | undefined {
  if (source === 'skip') return { kind: source, parameterName: path }
  if (source === 'static') return { kind: source, parameterName: path, value: isTextKey(slot.type) ? '' : null }
  const [first] = propertiesForKey(source, properties)
  if (mountPath === undefined || first === undefined) return undefined
  const read = BindingSource.direct(mountPath, first.id)
  return source === 'domainProperty'
    ? DomainPropertyBinding.of(path, read)
    : { kind: source, parameterName: slot.name, source: read, suffix: '' }
}
