import type { DomainTypeId } from './identifiers.ts'
import type { PrimitiveType } from './primitive-type.ts'

export type PrimitivePropertyType = { readonly kind: 'primitive'; readonly primitiveType: PrimitiveType }

/** `values` is empty while the enum is being authored. */
export type EnumPropertyType = { readonly kind: 'enum'; readonly values: readonly string[] }

/** The target is absent until it has been chosen. */
export type RefPropertyType = { readonly kind: 'ref'; readonly targetTypeId?: DomainTypeId }
export type InlinePropertyType = { readonly kind: 'inline'; readonly targetTypeId?: DomainTypeId }

export type ActionPropertyKind = 'verifyAction' | 'consumeAction' | 'acquireAction'
export type ActionPropertyType = { readonly kind: ActionPropertyKind }

/** What a property holds once, or a list of it holds per element. */
export type ElementType =
  PrimitivePropertyType | EnumPropertyType | RefPropertyType | InlinePropertyType | ActionPropertyType

/** Elements with a schema of their own; the schema is null while none is written. */
export type InlineElementType<Schema> = { readonly kind: 'inlineElement'; readonly schema: Schema | null }

export type ElementListType = { readonly kind: 'list'; readonly elementType: ElementType }
export type InlineElementListType<Schema = unknown> = {
  readonly kind: 'list'
  readonly elementType: InlineElementType<Schema>
}

export type LocalizedStringPropertyType = { readonly kind: 'localizedString' }

/** Property types whose stored form needs no schema of elements. */
export type PlainPropertyType = ElementType | ElementListType | LocalizedStringPropertyType

/** Type of a domain property. `Schema` is the record schema of inline elements, which the domain types define. */
export type PropertyType<Schema = unknown> = PlainPropertyType | InlineElementListType<Schema>

/** Type of an action transform's parameter. */
export type ParameterType = ParameterElementType | { readonly kind: 'list'; readonly elementType: ParameterElementType }
export type ParameterElementType = Exclude<ElementType, InlinePropertyType>
