import { type ConditionLine, isConditionGroup, testOf } from '#core/editing/ui-components/condition-changes.ts'
import { subjectNameOf } from '#core/editing/ui-components/default-class-name.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import { UiButtonActionItem, type UiComponentItem } from '#core/model/ui-components/component-item.ts'
import type { UiCondition, UiRowElementCondition } from '#core/model/ui-components/condition.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type { UiComponentContext } from '#core/validation/ui-components/component-context.ts'
import type { UiItemOwner } from '#core/validation/ui-components/item-owner.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

export type ItemWords = {
  readonly t: Translate
  /** Of a text that has one for each. */
  readonly language: Language
  readonly reads: UiComponentContext | undefined
}

/** What an item shows or does, in one line; empty as long as nothing is chosen. */
export function itemSummary(item: UiComponentItem, names: ItemWords): string {
  switch (item.kind) {
    case 'label':
    case 'value':
    case 'countdown':
    case 'image':
      return sourceText(item.source, names)
    case 'gauge':
      return [item.current, item.max].map((source) => sourceText(source, names) || '…').join(' / ')
    case 'buttonAction':
      return names.reads ? actionText(item, names.reads.owner, names.t) : ''
    case 'templateLabel':
      return typeof item.template === 'string'
        ? item.template
        : (item.template[names.language] ?? Object.values(item.template)[0] ?? '')
    case 'activeToggle':
    case 'interactable':
      return conditionSummary(item.condition, names)
    default:
      return assertNever(item)
  }
}

function actionText(item: UiButtonActionItem, owner: UiItemOwner, t: Translate): string {
  const isChosen = UiButtonActionItem.target(item).kind === 'success'
  return subjectNameOf(item, owner) ?? (isChosen ? t('findings:uiComponent.actionGone') : '')
}

/** The first test, and how many more there are. */
function conditionSummary(condition: UiCondition, names: ItemWords): string {
  const lines = linesOf(condition, names)
  const [first = '', ...others] = lines
  return others.length === 0 ? first : names.t('pages:uiComponent.summary.more', { first, count: others.length })
}

function linesOf(condition: UiCondition, names: ItemWords): readonly string[] {
  if (isConditionGroup(condition)) return condition.children.flatMap((child) => linesOf(child, names))
  if (condition.kind !== 'not') return [lineText(condition, false, names)]
  const { child } = condition
  if (child.kind === 'truthy' || child.kind === 'rowElement') return [lineText(child, true, names)]
  return linesOf(child, names).map((line) => names.t('pages:uiComponent.summary.not', { condition: line }))
}

/** One test of a condition, as a sentence. */
export function lineText(line: ConditionLine, isNegated: boolean, names: ItemWords): string {
  const test = testOf(line, isNegated)
  if (line.kind === 'comparison') {
    const [lhs, rhs] = [line.lhs, line.rhs].map((source) => sourceText(source, names) || '…')
    return `${lhs} ${names.t(`pages:uiComponent.test.${test}`)} ${rhs}`
  }
  const name = (line.kind === 'truthy' ? sourceText(line.source, names) : listText(line, names)) || '…'
  return names.t(`pages:uiComponent.summary.${isNegated ? 'isNotSet' : 'isSet'}`, { name })
}

/** A list of the row above. */
function listText({ source, list }: UiRowElementCondition, { reads }: ItemWords): string {
  const owner = source && reads && Result.valueOrUndefined(reads.ownerOf(source))
  const listed = list.kind === 'property' ? owner?.properties.byId.get(list.propertyId) : undefined
  return owner && listed ? `${owner.name}.${listed.name}` : ''
}

/** Where a value comes from, by the name of the property, or the value itself. */
export function sourceText(source: UiValueSource, { t, reads }: ItemWords): string {
  switch (source.kind) {
    case 'unset':
      return ''
    case 'property':
      return reads?.owner.properties.byId.get(source.propertyId)?.name ?? '…'
    case 'literal':
      return source.value === null ? '' : String(source.value)
    case 'foreignRow':
      return [
        source.rowId,
        reads?.companionOf(source.sourceDomainTypeId)?.properties.byId.get(source.propertyId)?.name ?? '…',
      ].join('.')
    case 'tableBand': {
      const { sourceDomainTypeId: typeId, table } = source
      const owner = typeId && reads?.companionOf(typeId)
      const listed = table.kind === 'property' ? owner?.properties.byId.get(table.propertyId) : undefined
      return owner && listed ? `${owner.name}.${listed.name}` : t('pages:resource.source.kind.tableBand')
    }
    default:
      return assertNever(source)
  }
}
