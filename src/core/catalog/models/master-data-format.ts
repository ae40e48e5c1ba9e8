import { z } from 'zod'
import { catalogTypeSchema, type IssueSink, nameSchema } from '#core/catalog/files/field-schema.ts'
import { CatalogTypeParser, type ModelTerminal, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import {
  compareMasterDataNumericBoundaries,
  DECIMAL_INTEGER,
  type NumericBoundary,
} from '#core/catalog/values/numeric-boundary.ts'
import { KvxModelName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** Shape of the master data that a namespace of a service receives. */
export type MasterDataFormat = {
  /** The backend's model that takes the whole document; it is no model of the catalog. */
  readonly masterDataModelName: KvxModelName
  /** Revision of the format, as the backend names it. */
  readonly version: string
  readonly elements: readonly MasterDataElement[]
}

/** A key of the master data and what its list holds. A list of at most one model is written as a single object. */
export type MasterDataElement = {
  readonly name: KvxPropertyName
  /** The key in the master data. */
  readonly jsonKey: KvxPropertyName
  /** Type of one item. */
  readonly parsedType: ParsedCatalogType
  readonly minimumItems: number
  readonly maximumItems: number
  /** Bounds of every item; only on numbers. */
  readonly minimumValue?: NumericBoundary
  readonly maximumValue?: NumericBoundary
  /** Elements inside every item. */
  readonly children?: readonly MasterDataElement[]
  /** The item's model. */
  readonly modelRef?: ModelTerminal
}

type ElementFields = Omit<MasterDataElement, 'jsonKey' | 'parsedType' | 'modelRef'> & {
  readonly type: ParsedCatalogType
}

const itemCountSchema = z.int().min(0)

const numericBoundarySchema: z.ZodType<NumericBoundary> = z.union(
  [z.number(), z.string().regex(DECIMAL_INTEGER)],
  'must be a number or a decimal integer text',
)

const elementSchema: z.ZodType<MasterDataElement> = z
  .strictObject({
    name: nameSchema(KvxPropertyName),
    type: catalogTypeSchema,
    minimumItems: itemCountSchema,
    maximumItems: itemCountSchema,
    minimumValue: numericBoundarySchema.optional(),
    maximumValue: numericBoundarySchema.optional(),
    children: z.lazy(() => childListSchema).optional(),
  })
  .superRefine(validateElementBounds, {
    // Refused children say nothing about the element's own bounds.
    when: ({ issues }) => issues.every(({ path }) => path?.[0] === 'children'),
  })
  .transform(toMasterDataElement)

const childListSchema = elementListSchema(checkElementKeys)

const topLevelListSchema = elementListSchema((elements) => [...checkElementKeys(elements), ...topLevelIssues(elements)])

const withoutMasterDataSchema = z.strictObject({ hasMasterData: z.literal(false) })

const withMasterDataSchema = z.strictObject({
  hasMasterData: z.literal(true),
  type: nameSchema(KvxModelName),
  format: z.strictObject({ version: z.string().min(1), elements: topLevelListSchema }),
})

/** The file of a service that takes no master data gives nothing. */
export const createMasterDataJsonSchema = (): z.ZodType<MasterDataFormat | undefined> =>
  z
    .discriminatedUnion('hasMasterData', [withoutMasterDataSchema, withMasterDataSchema], {
      error: 'hasMasterData must be a boolean',
    })
    .transform((file) => (file.hasMasterData ? { masterDataModelName: file.type, ...file.format } : undefined))

function validateElementBounds(element: ElementFields, sink: IssueSink): void {
  const { minimumItems, maximumItems, minimumValue, maximumValue } = element
  const refuse = (message: string, path: string[] = []) => sink.addIssue({ code: 'custom', path, message })
  if (minimumItems > maximumItems) refuse('minimumItems must be less than or equal to maximumItems')
  const itemType = CatalogTypeParser.scalarPrimitive(element.type)
  if (itemType !== undefined && PrimitiveType.isNumeric(itemType)) {
    if (minimumValue === undefined || maximumValue === undefined) return
    if (compareMasterDataNumericBoundaries(minimumValue, maximumValue) <= 0) return
    refuse('minimumValue must be less than or equal to maximumValue')
    return
  }
  for (const bound of ['minimumValue', 'maximumValue'] as const) {
    if (element[bound] !== undefined) refuse(`${bound} is only valid for numeric primitive elements`, [bound])
  }
}

type ListedElement = readonly [index: number, element: MasterDataElement]
type ElementIssue = { readonly path: [index: number, field: 'name' | 'type']; readonly message: string }

/** Elements that are refused by themselves do not keep the others from being checked together. */
function elementListSchema(
  findIssues: (elements: readonly ListedElement[]) => readonly ElementIssue[],
): z.ZodType<readonly MasterDataElement[]> {
  return z.array(elementSchema).superRefine(
    (elements, context) => {
      const refused = new Set(context.issues.map(({ path }) => path?.[0]))
      const accepted = [...elements.entries()].filter(([index]) => !refused.has(index))
      for (const issue of findIssues(accepted)) context.addIssue({ code: 'custom', ...issue })
    },
    { when: ({ value }) => Array.isArray(value) },
  )
}

function checkElementKeys(elements: readonly ListedElement[]): ElementIssue[] {
  const seen = new Set<KvxPropertyName>()
  return elements
    .filter(([, { jsonKey }]) => seen.size === seen.add(jsonKey).size)
    .map(([index, { jsonKey }]) => ({
      path: [index, 'name'],
      message: `the key "${jsonKey}" is taken by another element of the same list`,
    }))
}

/** The master data carries the version of its format under this key. */
const VERSION_KEY = 'version'

function topLevelIssues(elements: readonly ListedElement[]): ElementIssue[] {
  const issues: ElementIssue[] = []
  for (const [index, { modelRef, jsonKey }] of elements) {
    if (modelRef === undefined) {
      issues.push({ path: [index, 'type'], message: 'a top-level master data element must refer to a single model' })
    }
    if (jsonKey === VERSION_KEY) {
      issues.push({ path: [index, 'name'], message: `the key "${VERSION_KEY}" is taken by the version of the format` })
    }
  }
  return issues
}

function toMasterDataElement({ type, ...fields }: ElementFields): MasterDataElement {
  const jsonKey = KvxPropertyName.trusted(lowerFirst(fields.name))
  const modelRef = type.depth === 0 && type.terminal.kind === 'model' ? type.terminal : undefined
  return { ...fields, jsonKey, parsedType: type, modelRef }
}
