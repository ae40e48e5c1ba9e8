import { type BuiltSchema, elementSchemaOf, type PublishedTypeFacts } from '#cli/dsl/records/built-package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { Result } from '#core/values/result.ts'
import { NO_PROPERTIES, type PropertyIds } from './property-slots.ts'
import type { SurfaceInlineSchema } from './surface-document.ts'

/** Where a path into the lists of a type starts, and what it finds there. */
export type SchemaFacts =
  | { readonly kind: 'local'; readonly schema: BuiltSchema }
  | {
      readonly kind: 'published'
      readonly facts: PublishedTypeFacts
      /** Absent for a type itself. */
      readonly schema?: SurfaceInlineSchema
    }

export type InlinePath = {
  /** Ids. */
  readonly propertyPath: readonly string[]
  readonly propertyNames: readonly string[]
  /** Of the records to which the path leads. */
  readonly propertyIdByName: PropertyIds
  readonly facts: SchemaFacts
}

/** The first step that leads nowhere. */
type InlinePathFailure = { readonly index: number; readonly written: string }

type Step = { readonly id: string; readonly name: string; readonly facts: SchemaFacts }

/** Follows lists of records, written by the names or ids of their properties. */
export function lookUpInlinePath(host: SchemaFacts, written: readonly string[]): Result<InlinePath, InlinePathFailure> {
  if (written.length === 0) return Result.failure({ index: 0, written: '' })
  const steps: Step[] = []
  for (const [index, name] of written.entries()) {
    const step = stepInto(steps.at(-1)?.facts ?? host, name)
    if (step === undefined) return Result.failure({ index, written: name })
    steps.push(step)
  }
  const facts = steps.at(-1)?.facts ?? host
  return Result.success({
    propertyPath: steps.map(({ id }) => id),
    propertyNames: steps.map(({ name }) => name),
    propertyIdByName: propertyIdsOf(facts),
    facts,
  })
}

const declaredIds = new WeakMap<BuiltSchema, PropertyIds>()

export const declaredIdsOf = (schema: BuiltSchema): PropertyIds =>
  cachedCompute(declaredIds, schema, () => new Map(schema.declared.map(({ id, name }) => [name, id])))

const propertyIdsOf = (facts: SchemaFacts): PropertyIds =>
  facts.kind === 'local' ? declaredIdsOf(facts.schema) : facts.facts.properties

const publishedFacts = new WeakMap<SurfaceInlineSchema, PublishedTypeFacts>()

export const publishedFactsOf = (schema: SurfaceInlineSchema): PublishedTypeFacts =>
  cachedCompute(publishedFacts, schema, ({ properties, inlineSchemas = {} }) => ({
    properties: new Map(Object.entries(properties)),
    inlineSchemas: new Map(Object.entries(inlineSchemas)),
  }))

export const NOTHING_PUBLISHED: PublishedTypeFacts = { properties: NO_PROPERTIES, inlineSchemas: new Map() }

function stepInto(facts: SchemaFacts, written: string): Step | undefined {
  if (facts.kind === 'local') {
    const property = facts.schema.declared.find(({ id, name }) => name === written || id === written)
    const schema = property && elementSchemaOf(property.type)
    return schema && { id: property.id, name: property.name, facts: { kind: 'local', schema } }
  }
  const { properties, inlineSchemas } = facts.facts
  const found = [...properties].find(([name, id]) => name === written || id === written)
  const schema = found && inlineSchemas.get(found[0])
  if (found === undefined || schema === undefined) return undefined
  const [name, id] = found
  return { id, name, facts: { kind: 'published', facts: publishedFactsOf(schema), schema } }
}
