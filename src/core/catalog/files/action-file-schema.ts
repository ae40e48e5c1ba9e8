/*
 * Describes the two action files of a service and turns their parsed entries into the forms the
 * catalog uses. Both files map action names to entries whose parameters pass through one shared
 * conversion; transactions add a category and may list allowed values. The strict objects refuse
 * unknown keys, so a misspelt field fails instead of being dropped.
 */
import { z } from 'zod'
import type { ActionParameter } from '#core/catalog/models/service-catalog.ts'
import type { CatalogEnumValues } from '#core/catalog/values/catalog-value.ts'
import { KvxActionName, KvxActionParameterName, KvxModelName } from '#core/values/names/catalog-names.ts'
import { readRequirement } from './field-requirement.ts'
import {
  catalogTextSchema,
  catalogTypeSchema,
  enumValuesSchema,
  type IssueSink,
  namedEntriesSchema,
  nameSchema,
} from './field-schema.ts'

/**
 * The condition may be null but its key must be present.
 */
const storedParameterSchema = z.strictObject({
  type: catalogTypeSchema,
  description: catalogTextSchema,
  required: z.boolean(),
  condition: z.string().nullable(),
})

const operationParameterSchema = storedParameterSchema.transform(toActionParameter)
/**
 * The extension has to come before the transform, because a transformed schema can no longer be
 * extended. An operation parameter with "values" is refused, as its schema lacks that key.
 */
const transactionParameterSchema = storedParameterSchema
  .extend({ values: enumValuesSchema.optional() })
  .transform(toActionParameter)

const operationActionSchema = z.strictObject({
  model: nameSchema(KvxModelName),
  description: catalogTextSchema,
  parameters: namedEntriesSchema(KvxActionParameterName, operationParameterSchema),
})

const transactionActionSchema = z.strictObject({
  /** The kind of action list in which the action may stand. */
  category: z.enum(['acquire', 'consume', 'verify']),
  model: nameSchema(KvxModelName),
  description: catalogTextSchema,
  parameters: namedEntriesSchema(KvxActionParameterName, transactionParameterSchema),
})

/**
 * Output types, so they describe entries after the transforms, with parameters already converted.
 */
export type OperationActionEntry = z.output<typeof operationActionSchema>
export type TransactionActionEntry = z.output<typeof transactionActionSchema>

/** The calls that a player's client makes with its own access token. */
export const actionFileSchema = namedEntriesSchema(KvxActionName, operationActionSchema)

/** The actions that the backend runs on a player's behalf inside a transaction. */
export const transactionFileSchema = namedEntriesSchema(KvxActionName, transactionActionSchema)

/**
 * For operations, values is undefined. The sink is the transform's context, handed on so that the
 * requirement can be read with access to the running parse.
 */
function toActionParameter(
  stored: z.output<typeof storedParameterSchema> & { readonly values?: CatalogEnumValues },
  sink: IssueSink,
): ActionParameter {
  const { type, description, values } = stored
  return { parsedType: type, requirement: readRequirement(stored, sink), description, values }
}
