import type { RestoreError } from '#core/values/errors/restore-error.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import type { Result } from '#core/values/result.ts'
import type {
  ElementType,
  InlineElementType,
  InlinePropertyType,
  LocalizedStringPropertyType,
  RefPropertyType,
} from '#core/values/types/property-type.ts'
import type { DomainPropertyType } from './property-tree.ts'
import { propertyTypeOf } from './restore-property.ts'

type TargetedType = RefPropertyType | InlinePropertyType

/** A form keeps a target that is not chosen yet as null or as empty text. */
type ElementTypeInput =
  Exclude<ElementType, TargetedType> | { readonly kind: TargetedType['kind']; readonly targetTypeId?: string | null }

/** The type of a property as a form holds it. */
export type PropertyTypeInput =
  | ElementTypeInput
  | LocalizedStringPropertyType
  | { readonly kind: 'list'; readonly elementType: ElementTypeInput | InlineElementType<ElementSchemaInput> }

/** The other members have their stored form, which is checked when it is read. */
type ElementSchemaInput = {
  readonly declared: readonly { readonly type: PropertyTypeInput; readonly [member: string]: unknown }[]
  readonly [member: string]: unknown
}

/** `previous` is the type that the property had; the properties of its element schema are continued. */
export const authoringPropertyTypeInput = (
  input: PropertyTypeInput,
  previous?: DomainPropertyType,
): Result<DomainPropertyType, RestoreError> =>
  propertyTypeOf(storedForm(input), { mode: 'update', traversal: new NestedTreeTraversal() }, previous)

function storedForm(input: PropertyTypeInput): unknown {
  if (input.kind === 'localizedString') return input
  if (input.kind !== 'list') return storedElementForm(input)
  const { kind, elementType } = input
  if (elementType.kind !== 'inlineElement') return { kind, elementType: storedElementForm(elementType) }
  const { schema } = elementType
  if (schema === null) return input
  const declared = schema.declared.map((property) => ({ ...property, type: storedForm(property.type) }))
  return { kind, elementType: { kind: 'inlineElement', schema: { ...schema, declared } } }
}

function storedElementForm(input: ElementTypeInput): unknown {
  if (input.kind !== 'ref' && input.kind !== 'inline') return input
  const { kind, targetTypeId } = input
  return targetTypeId ? { kind, targetTypeId } : { kind }
}
