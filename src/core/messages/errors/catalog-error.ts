/*
 * Words a single catalog failure, a model that a service lacks, and returns undefined otherwise so
 * that the caller can ask its next reader.
 */
import type { CatalogSchemaError } from '#core/catalog/schema/schema-type.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { ErrorRecord, TypedValidationError } from '#core/values/errors/application-error.ts'

/** What the catalog lacks; nothing for errors of other areas. */
export function catalogErrorParts(
  t: Translate,
  { code, cause }: TypedValidationError,
): { readonly headline: string; readonly details: readonly string[] } | undefined {
  // The code selects the text, and the check of the cause makes service and model readable.
  if (code !== 'catalogModelMissing' || !isMissingModel(cause)) return undefined
  const { service, model } = cause
  return { headline: t('validation:catalogModelMissing', { service, model }), details: [] }
}

/**
 * An absent cause fails this test as well.
 */
const isMissingModel = (cause: ErrorRecord | undefined): cause is CatalogSchemaError => cause?.kind === 'missingModel'
