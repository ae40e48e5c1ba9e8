import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'

/** "confirm" keeps what is typed in the field until it is left or Enter is pressed. */
export type CommitMode = 'confirm' | 'change'

/** What every editor of a catalog value takes. */
export type ValueEditorProps<Type = CatalogSchemaType> = {
  readonly id?: string | undefined
  /** Read out by screen readers, where no label points to `id`. */
  readonly label?: string | undefined
  readonly type: Type
  readonly value: StaticValue | undefined
  /** Null takes the value away. */
  readonly onChange: (value: StaticValue) => void
  readonly disabled?: boolean | undefined
  readonly placeholder?: string | undefined
  readonly invalid?: boolean | undefined
  readonly clearable?: boolean | undefined
  readonly commitOn?: CommitMode | undefined
  readonly defaultExpanded?: boolean | undefined
  /** The name of the field in the catalog: values of some are secret. */
  readonly parameterName?: string | undefined
  readonly testId?: string | undefined
}
