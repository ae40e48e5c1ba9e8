import { z } from 'zod'
import { describeZuqFormatIssue } from '#core/values/errors/diagnostic-texts.ts'
import { KvxModelName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { parseZuqFormat, type ZuqFormat } from '#core/values/names/zuq-format.ts'
import { withRequirement } from './field-requirement.ts'
import {
  catalogTextSchema,
  catalogTypeSchema,
  enumValuesSchema,
  namedEntriesSchema,
  nameSchema,
} from './field-schema.ts'

const zuqFormatSchema: z.ZodType<ZuqFormat> = z.string().transform((text, context) => {
  const format = parseZuqFormat(text)
  if (format.kind === 'success') return format.value
  context.addIssue({ code: 'custom', input: text, message: describeZuqFormatIssue(format.error) })
  return z.NEVER
})

const keySchema = z.strictObject({
  external_name: nameSchema(KvxPropertyName),
  field_name: nameSchema(KvxPropertyName),
  type: catalogTypeSchema,
})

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
  .transform(withRequirement)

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

export type KeyEntry = z.output<typeof keySchema>
export type PropertyEntry = z.output<typeof propertySchema>
export type ModelEntry = z.output<typeof modelSchema>

/** The models of one service by name, in the order in which they are listed everywhere. */
export const modelFileSchema = namedEntriesSchema(KvxModelName, modelSchema)
