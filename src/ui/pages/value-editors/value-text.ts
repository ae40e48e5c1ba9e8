import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import type { Language } from '#core/messages/language.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'

type ValueField = {
  readonly type: CatalogSchemaType
  /** As the catalog calls the field: values of some are secret. */
  readonly name?: string
}

/** A value where nobody can change it. */
export function valueText(value: StaticValue, { type, name }: ValueField, language: Language): string {
  if (name !== undefined && CREDENTIAL_FIELDS.has(name)) return '•••'
  const choice = type.kind === 'enum' ? type.values.find((each) => each.value === value) : undefined
  if (choice !== undefined) return choice.label[language] ?? choice.label.en
  return typeof value === 'string' ? value : JSON.stringify(value)
}
