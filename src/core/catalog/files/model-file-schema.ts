/*
 * Validates a service's models.json and, in the same pass, turns its texts into parsed types,
 * names, formats and requirements. The schemas nest from file to model to properties and keys, and
 * each reports its problems with a path relative to itself, which the enclosing one extends. A
 * validated entry does not know its service or its own name, so toModelCatalog adds both when it
 * builds the final ModelCatalog. Names are checked for form only, not for whether the model they
 * refer to exists.
 */
import { z } from 'zod'
import { type MasterLink, ModelCatalog, type ModelProperty } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { describeZuqFormatIssue } from '#core/values/errors/diagnostic-texts.ts'
import { KvxModelName, KvxPropertyName, type KvxServiceName } from '#core/values/names/catalog-names.ts'
import { parseZuqFormat, type ZuqFormat } from '#core/values/names/zuq-format.ts'
import { readRequirement } from './field-requirement.ts'
import {
  catalogTextSchema,
  catalogTypeSchema,
  enumValuesSchema,
  namedEntriesSchema,
  nameSchema,
  textSchema,
} from './field-schema.ts'

/** Most formats stand in many models. */
const parsedFormats = new Map<string, ReturnType<typeof parseZuqFormat>>()

/**
 * The cache holds the outcome of parsing, while the issue is added outside it, so a bad format is
 * reported at each place where it stands.
 */
const zuqFormatSchema: z.ZodType<ZuqFormat> = textSchema((text, context) => {
  const format = cachedCompute(parsedFormats, text, () => parseZuqFormat(text))
  if (format.kind === 'success') return format.value
  context.addIssue({ code: 'custom', input: text, message: describeZuqFormatIssue(format.error) })
  return z.NEVER
})

const keySchema = z
  .strictObject({
    external_name: nameSchema(KvxPropertyName),
    field_name: nameSchema(KvxPropertyName),
    type: catalogTypeSchema,
  })
  .transform(
    (stored): ModelKey => ({
      externalName: stored.external_name,
      fieldName: stored.field_name,
      parsedType: stored.type,
    }),
  )

/**
 * The transformation runs only once the object itself is valid. A property with both a bad type
 * and a bad condition therefore reports just the type at first.
 */
const propertySchema = z
  .strictObject({
    type: catalogTypeSchema,
    description: catalogTextSchema,
    required: z.boolean(),
    zuqFormat: zuqFormatSchema.optional(),
    values: enumValuesSchema.optional(),
    default: z.union([z.string(), z.number(), z.boolean()]).optional(),
    me: z.boolean().optional(),
    condition: z.string().nullish(),
  })
  .transform(
    (stored, sink): ModelProperty => ({
      parsedType: stored.type,
      requirement: readRequirement(stored, sink),
      description: stored.description,
      values: stored.values,
      zuqFormat: stored.zuqFormat,
      defaultValue: stored.default,
      isCurrentUser: stored.me === true,
    }),
  )

const modelSchema = z.strictObject({
  description: catalogTextSchema,
  parent: nameSchema(KvxModelName).nullable(),
  masterData: nameSchema(KvxModelName).optional(),
  masterDataOptional: z.boolean().optional(),
  isMasterData: z.boolean(),
  isUserData: z.boolean(),
  listable: z.boolean(),
  parentKeys: z.array(keySchema),
  keys: z.array(keySchema),
  properties: namedEntriesSchema(KvxPropertyName, propertySchema),
})

export type ModelEntry = z.output<typeof modelSchema>

/** The models of one service by name, in the order in which they are listed everywhere. */
export const modelFileSchema = namedEntriesSchema(KvxModelName, modelSchema)

/**
 * When both flags are set, isMasterData wins over isUserData. A null parent becomes undefined.
 */
export function toModelCatalog(serviceName: KvxServiceName, name: KvxModelName, entry: ModelEntry): ModelCatalog {
  return new ModelCatalog({
    serviceName,
    name,
    description: entry.description,
    parent: entry.parent ?? undefined,
    listable: entry.listable,
    parentKeys: entry.parentKeys,
    keys: entry.keys,
    properties: entry.properties,
    masterLink: toMasterLink(entry),
    dataKind: entry.isMasterData ? 'masterData' : entry.isUserData ? 'userData' : 'other',
  })
}

/**
 * Without masterData there is no link, whatever masterDataOptional says. With masterData "Reward",
 * a missing or false masterDataOptional gives a required link to Reward, and true an optional one.
 */
function toMasterLink({ masterData, masterDataOptional }: ModelEntry): MasterLink {
  if (masterData === undefined) return { kind: 'none' }
  return { kind: masterDataOptional ? 'optional' : 'required', modelName: masterData }
}
