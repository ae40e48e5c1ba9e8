import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { type InlineElementType, PropertyType } from '#core/values/types/property-type.ts'

/** A type as messages render it: the words around it are translated, and `Label` names a referenced type. */
export type DiagnosticTypeExpression<Label> =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'list'; readonly elementType: DiagnosticTypeExpression<Label> }
  /** The target is absent until it has been chosen. */
  | { readonly kind: 'typeReference'; readonly wrapper: 'ref' | 'inline'; readonly target?: Label }

export const DiagnosticTypeExpression = {
  propertyType<Label>(
    type: PropertyType | InlineElementType<unknown>,
    labelOf: (id: DomainTypeId) => Label,
  ): DiagnosticTypeExpression<Label> {
    switch (type.kind) {
      case 'list':
        return { kind: 'list', elementType: DiagnosticTypeExpression.propertyType(type.elementType, labelOf) }
      case 'ref':
      case 'inline': {
        const target = type.targetTypeId === undefined ? undefined : labelOf(type.targetTypeId)
        return { kind: 'typeReference', wrapper: type.kind, target }
      }
      case 'inlineElement':
        return { kind: 'text', text: type.kind }
      default:
        return { kind: 'text', text: PropertyType.format(type) }
    }
  },

  /** Catalog types are shown as the catalog writes them. */
  catalog: (typeString: string): DiagnosticTypeExpression<never> => ({ kind: 'text', text: typeString }),
}
