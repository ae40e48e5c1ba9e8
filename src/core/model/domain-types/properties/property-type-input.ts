import type { RestoreError } from '#core/values/errors/restore-error.ts'
import { NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { Result } from '#core/values/result.ts'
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

/**
 * `previous` is the type that the property had. The properties of its element schema are continued, and what the input
 * leaves open stays as it was: who makes a list of a choice keeps its values.
 */
export const authoringPropertyTypeInput = (
  input: PropertyTypeInput,
  previous?: DomainPropertyType,
): Result<DomainPropertyType, RestoreError> => {
  const type = propertyTypeOf(storedForm(input), { mode: 'update', traversal: new NestedTreeTraversal() }, previous)
  return previous === undefined ? type : Result.map(type, (entered) => withDetailsOf(entered, previous))
}

function withDetailsOf(entered: DomainPropertyType, previous: DomainPropertyType): DomainPropertyType {
  const element = singleTypeOf(entered)
  const before = singleTypeOf(previous)
  if (element.kind !== before.kind || !isOpen(element) || before.kind === 'localizedString') return entered
  if (before.kind === 'inlineElement') return { kind: 'list', elementType: before }
  return entered.kind === 'list' ? { kind: 'list', elementType: before } : before
}

const singleTypeOf = (type: DomainPropertyType) => (type.kind === 'list' ? type.elementType : type)

function isOpen(type: ReturnType<typeof singleTypeOf>): boolean {
  switch (type.kind) {
    case 'enum':
      return type.values.length === 0
    case 'ref':
    case 'inline':
      return type.targetTypeId === undefined
    case 'inlineElement':
      return type.schema === null
    default:
      return false
  }
}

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
