import type { Translate } from '#core/messages/translator.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import { choiceOfType, choiceTextKey } from './property-type-options.ts'

/** The kind of a type as the window calls it; with `isPlain` for people who know tables, and no code. */
export function typeText(t: Translate, type: DomainPropertyType, isPlain = false): string {
  const choice = choiceOfType(type)
  const textKey = choiceTextKey(choice, isPlain)
  const text = textKey === undefined ? choice : t(textKey)
  return type.kind === 'list' && choice !== 'inlineElement' ? t('pages:propertyList.listOf', { type: text }) : text
}

/** What belongs to the kind: the target of a reference, the values of a choice, the properties of records. */
export function typeDetailText(type: DomainPropertyType, targetName: string | undefined): string | undefined {
  const element = type.kind === 'list' ? type.elementType : type
  switch (element.kind) {
    case 'ref':
    case 'inline':
      return targetName ?? ''
    case 'enum':
      return element.values.join(', ')
    case 'inlineElement':
      return Array.from(element.schema?.declared ?? [], ({ name }) => name).join(', ')
    default:
      return undefined
  }
}
