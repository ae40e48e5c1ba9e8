import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type InlineElementRowSource, RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** Lists from a host type down; each is a property of the elements of the one before it. */
export type InlineElementPath = InlineElementRowSource['propertyPath']

export type InlineElementSchemaStep = {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  /** What the list holds. */
  readonly schema: InlineElementSchema
}

export type InlineElementSchemaSite = {
  /** Of the last list. */
  readonly schema: InlineElementSchema
  /** The declaration that declares the first list. */
  readonly declaringHost: PackageTypeKey
  readonly steps: readonly InlineElementSchemaStep[]
}

/** `index` counts the lists of the path. */
export type InlineElementSchemaPathFailure = {
  readonly kind: 'missingProperty' | 'notInlineElement' | 'schemaMissing'
  readonly index: number
  readonly propertyId: PropertyId
}

/** Each list before those inside its elements. */
export const inlineElementPathsOf = (properties: Iterable<DomainTypeProperty>): readonly InlineElementPath[] =>
  Array.from(properties).flatMap(({ id, type }): readonly InlineElementPath[] => {
    const schema = elementSchemaOf(type)
    if (schema === undefined) return []
    const nested = inlineElementPathsOf(InlineElementSchema.effectiveProperties(schema).ordered)
    return [[id], ...nested.map((path): InlineElementPath => [id, ...path])]
  })

type SchemaPath = {
  readonly hostProperties: ReadonlyMap<PropertyId, DomainTypeProperty>
  readonly declaringHostOf: (propertyId: PropertyId) => PackageTypeKey
  readonly propertyPath: InlineElementPath
}

export function resolveInlineElementSchemaPath({
  hostProperties,
  declaringHostOf,
  propertyPath,
}: SchemaPath): Result<InlineElementSchemaSite, InlineElementSchemaPathFailure> {
  let properties = hostProperties
  const steps = Result.traverse(propertyPath, (propertyId, index) => {
    const step = stepAt(properties.get(propertyId))
    if (typeof step === 'string') return Result.failure({ kind: step, index, propertyId })
    properties = InlineElementSchema.effectiveProperties(step.schema).byId
    return Result.success(step)
  })
  return Result.map(steps, (resolved) => {
    const { schema } = resolved.at(-1) ?? invariantViolation('Invariant violation: a path of lists is never empty')
    return { schema, declaringHost: declaringHostOf(propertyPath[0]), steps: resolved }
  })
}

function stepAt(
  property: DomainTypeProperty | undefined,
): InlineElementSchemaStep | InlineElementSchemaPathFailure['kind'] {
  if (property === undefined) return 'missingProperty'
  if (!PropertyType.isInlineElementList(property.type)) return 'notInlineElement'
  const schema = elementSchemaOf(property.type)
  return schema === undefined ? 'schemaMissing' : { propertyId: property.id, propertyName: property.name, schema }
}

type InlineElementSlotStep = InlineElementSchemaStep & { readonly elementKey: readonly PropertyId[] }

/** A list whose elements can be told apart on every level. */
export type InlineElementSlot = {
  /** The type of the host rows. */
  readonly hostType: PackageTypeKey
  readonly declaringHost: PackageTypeKey
  readonly propertyPath: InlineElementPath
  /** The rows that hold the elements: host rows, or elements of the list above. */
  readonly parent: RowSourceCoordinate
  readonly schema: InlineElementSchema
  readonly steps: readonly InlineElementSlotStep[]
}

type InlineElementSlotFailure =
  | { readonly kind: 'schemaUnresolved'; readonly cause: InlineElementSchemaPathFailure }
  | { readonly kind: 'missingElementKey'; readonly propertyId: PropertyId; readonly index: number }

/** What a resolved type offers. */
type SchemaResolution = {
  readonly resolveInlineElementSchema: (
    propertyPath: InlineElementPath,
  ) => Result<InlineElementSchemaSite, InlineElementSchemaPathFailure>
}

export function resolveInlineElementSlot(
  resolution: SchemaResolution,
  hostType: PackageTypeKey,
  propertyPath: InlineElementPath,
): Result<InlineElementSlot, InlineElementSlotFailure> {
  const site = resolution.resolveInlineElementSchema(propertyPath)
  if (site.kind === 'failure') return Result.failure({ kind: 'schemaUnresolved', cause: site.error })
  const { schema, declaringHost } = site.value
  const steps = Result.traverse(site.value.steps, (step, index) => {
    const { elementKey = [] } = step.schema
    return elementKey.length === 0
      ? Result.failure({ kind: 'missingElementKey' as const, propertyId: step.propertyId, index })
      : Result.success({ ...step, elementKey })
  })
  return Result.map(steps, (keyed) => {
    const coordinate = { kind: 'inlineElement', hostType, declaringHost, propertyPath } as const
    const parent =
      RowSourceCoordinate.parentOf(coordinate) ?? invariantViolation('Invariant violation: elements have a parent')
    return { hostType, declaringHost, propertyPath, parent, schema, steps: keyed }
  })
}
