import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { modelRowSchema } from './model-binding-validation.ts'

type FieldHolder = IdNumberField['holder']

/** What a binding fills in a row of a model, or in the request of an action. */
type BoundField = Pick<CatalogSchemaSlot, 'type'> & {
  /** Other values of the row may leave it out. */
  readonly mayBeHidden: boolean
}

/** Nothing when the holder has no such field. */
export function boundFieldOf(
  parameterName: BindingParameterPath,
  holder: FieldHolder,
  catalog: Catalog,
): BoundField | undefined {
  const fields = fieldsOf(holder, catalog)
  const field = CatalogSchemaProperty.resolvePathString(fields, parameterName)
  if (field === undefined) return undefined
  const topLevelName = BindingParameterPath.topLevelName(parameterName)
  const topLevel = fields.find(({ name }) => name === topLevelName)
  return { type: field.type, mayBeHidden: topLevel?.requirement.kind === 'conditional' }
}

const UNKNOWN: readonly CatalogSchemaSlot[] = []

function fieldsOf(holder: FieldHolder, catalog: Catalog): readonly CatalogSchemaSlot[] {
  if (!('actionName' in holder)) {
    const schema = modelRowSchema(catalog, holder)
    return schema.kind === 'success' ? schema.value.properties : UNKNOWN
  }
  const entry = catalog.getTransactionActionEntry(holder.actionName)
  const slots = entry && catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  return slots?.kind === 'success' ? slots.value : UNKNOWN
}
