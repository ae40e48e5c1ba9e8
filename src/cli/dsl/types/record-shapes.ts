import type { TypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import {
  type BuiltElementSchema,
  type BuiltPropertyType,
  elementSchemaOf,
  type PublishedTypeFacts,
} from '#cli/dsl/records/built-package.ts'
import { declaredIdsOf, NOTHING_PUBLISHED, publishedFactsOf } from '#cli/dsl/references/inline-paths.ts'
import { NO_PROPERTIES, type PropertySlots } from '#cli/dsl/references/property-slots.ts'
import type { SurfaceInlineSchema } from '#cli/dsl/references/surface-document.ts'
import { entryOfType, publishedFactsOfType, slotsOfType } from '#cli/dsl/references/type-entries.ts'

/** What the members of a record mean: a row, a record inside one, or an element of a list. */
export type RecordShape = {
  readonly slots: PropertySlots
  readonly published: PublishedTypeFacts
  /** Of the declared properties, by id. */
  readonly types: ReadonlyMap<string, BuiltPropertyType>
  /** Of published properties, by id, as people read them. Older surfaces have none. */
  readonly publishedTypeTexts: ReadonlyMap<string, string>
  /** The lists of records among the published properties, by id. */
  readonly publishedLists: ReadonlyMap<string, SurfaceInlineSchema>
}

const typesById = (declared: BuiltElementSchema['declared'] = []): ReadonlyMap<string, BuiltPropertyType> =>
  new Map(declared.map(({ id, type }) => [id, type]))

const listsById = ({ properties, inlineSchemas }: PublishedTypeFacts): ReadonlyMap<string, SurfaceInlineSchema> =>
  new Map([...inlineSchemas].map(([name, schema]) => [properties.get(name) ?? name, schema]))

const NO_TEXTS: ReadonlyMap<string, string> = new Map()

export function shapeOfType(context: BuildContext, type: TypeDefinition): RecordShape {
  const entry = entryOfType(context, type)
  const slots = slotsOfType(context, type)
  const known = entry?.def ?? type
  const facts = known.kind === 'localDomainType' ? undefined : publishedFactsOfType(known)
  const published = {
    properties: slots.published,
    inlineSchemas: new Map(Object.entries(facts?.publishedInlineSchemas ?? {})),
  }
  const texts = Object.entries(facts?.publishedPropertyTypes ?? {})
  return {
    slots,
    published,
    types: typesById(entry?.dto?.declared),
    publishedTypeTexts: new Map(texts.map(([name, text]) => [slots.published.get(name) ?? name, text])),
    publishedLists: listsById(published),
  }
}

export const shapeOfElements = (schema: BuiltElementSchema): RecordShape => ({
  slots: { typeName: schema.name, declared: declaredIdsOf(schema), published: NO_PROPERTIES },
  published: NOTHING_PUBLISHED,
  types: typesById(schema.declared),
  publishedTypeTexts: NO_TEXTS,
  publishedLists: new Map(),
})

export function shapeOfPublishedElements(schema: SurfaceInlineSchema, typeName: string): RecordShape {
  const published = publishedFactsOf(schema)
  return {
    slots: { typeName, declared: NO_PROPERTIES, published: published.properties },
    published,
    types: typesById(),
    publishedTypeTexts: NO_TEXTS,
    publishedLists: listsById(published),
  }
}

/** What names mean in the elements of a list of records. Of any other property there are none. */
export function elementSlotsOf(context: BuildContext, type: TypeDefinition, listPropertyId: string): PropertySlots {
  const { types, publishedLists, slots } = shapeOfType(context, type)
  const published = publishedLists.get(listPropertyId)
  if (published !== undefined) return shapeOfPublishedElements(published, slots.typeName).slots
  const declared = types.get(listPropertyId)
  const schema = declared && elementSchemaOf(declared)
  if (schema !== undefined) return shapeOfElements(schema).slots
  const inlineType = context.inlineTypeByPropertyId.get(listPropertyId)
  if (inlineType !== undefined) return slotsOfType(context, inlineType)
  return { typeName: slots.typeName, declared: NO_PROPERTIES, published: NO_PROPERTIES }
}
