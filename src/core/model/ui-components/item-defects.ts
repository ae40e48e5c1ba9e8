import type { RestorePath } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { canonicalizeLocale } from '#core/values/types/locale.ts'
import {
  UiButtonActionItem,
  type UiComponentItem,
  type UiGaugeItem,
  type UiTemplateLabelItem,
} from './component-item.ts'
import { MAX_UI_CONDITION_DEPTH, type UiCondition, uiConditionDepth } from './condition.ts'
import {
  templateLabelPlaceholders,
  type UiLabelTemplate,
  type UiTemplateLabelKeyMismatch,
  uiTemplateLabelKeyMismatches,
} from './template-label.ts'
import { UiValueSource } from './value-source.ts'

export type UiIncompleteReason =
  | 'sourceEmpty'
  | 'currentSourceEmpty'
  | 'currentLiteralNotNumeric'
  | 'maxSourceEmpty'
  | 'maxLiteralNotNumeric'
  | 'minLiteralNotNumeric'
  | 'gaugeBandSourceEmpty'
  | 'gaugeBandTableEmpty'
  | 'gaugeBandPositionEmpty'
  | 'delegatedActionKeyEmpty'
  | 'argumentParameterNameEmpty'
  | 'argumentParameterNameInvalid'
  | 'argumentSourceEmpty'
  | 'conditionSourceEmpty'
  | 'conditionOperandEmpty'
  | 'conditionRowElementSourceEmpty'
  | 'conditionRowElementListEmpty'
  | 'conditionEmptyGroup'
  | 'templateEmpty'
  | 'templateLocaleInvalid'
  | 'templateLocaleDuplicate'
  | 'templateLocalePlaceholdersDiffer'
  | 'templateSourceKeyEmpty'
  | 'templateSourceValueEmpty'

type IncompleteItem = {
  readonly code: 'uiIncompleteComponentItem'
  readonly reason: UiIncompleteReason
  /** Keys and positions inside the item. */
  readonly path: RestorePath
}

/** What an item lacks that can be told without the project. */
export type UiItemShapeDefect =
  | IncompleteItem
  | { readonly code: 'duplicateUiButtonActionParameter'; readonly parameterName: KvxActionParameterName }
  | { readonly code: 'uiConditionTooDeep'; readonly depth: number; readonly maxDepth: number }
  | ({ readonly code: 'uiTemplateLabelKeyMismatch' } & UiTemplateLabelKeyMismatch)

export function itemShapeDefects(item: UiComponentItem): readonly UiItemShapeDefect[] {
  switch (item.kind) {
    case 'buttonAction':
      return buttonActionDefects(item)
    case 'activeToggle':
    case 'interactable':
      return [...depthDefects(item.condition), ...conditionDefects(item.condition, ['condition'])]
    case 'templateLabel':
      return templateLabelDefects(item)
    case 'label':
    case 'value':
    case 'countdown':
    case 'image':
      return unlessSet(item.source, 'sourceEmpty', ['source'])
    case 'gauge':
      return [
        ...unlessSet(item.current, 'currentSourceEmpty', ['current']),
        ...unlessNumeric(item.current, 'currentLiteralNotNumeric', ['current']),
        ...boundDefects(item, 'max'),
        ...boundDefects(item, 'min'),
      ]
    default:
      return assertNever(item)
  }
}

const incomplete = (reason: UiIncompleteReason, path: RestorePath): IncompleteItem => ({
  code: 'uiIncompleteComponentItem',
  reason,
  path,
})

type Incomplete = readonly IncompleteItem[]

const when = (isDefect: boolean, reason: UiIncompleteReason, path: RestorePath): Incomplete =>
  isDefect ? [incomplete(reason, path)] : []

const unlessSet = (source: UiValueSource, reason: UiIncompleteReason, path: RestorePath): Incomplete =>
  when(source.kind === 'unset', reason, path)

const unlessNumeric = (source: UiValueSource, reason: UiIncompleteReason, path: RestorePath): Incomplete =>
  when(source.kind === 'literal' && !UiValueSource.literalIsNumeric(source.value), reason, path)

function boundDefects(item: UiGaugeItem, bound: 'max' | 'min'): Incomplete {
  const source = item[bound]
  if (source === undefined) return []
  if (source.kind === 'tableBand') {
    return [
      ...when(source.sourceDomainTypeId === undefined, 'gaugeBandSourceEmpty', [bound, 'sourceDomainTypeId']),
      ...unlessSet(source.table, 'gaugeBandTableEmpty', [bound, 'table']),
      ...unlessSet(source.position, 'gaugeBandPositionEmpty', [bound, 'position']),
    ]
  }
  // A gauge needs no lower bound, so that one which is not chosen lacks nothing.
  if (source.kind === 'unset') return when(bound === 'max', 'maxSourceEmpty', [bound])
  return unlessNumeric(source, `${bound}LiteralNotNumeric`, [bound])
}

function buttonActionDefects(item: UiButtonActionItem): readonly UiItemShapeDefect[] {
  const names = item.arguments.flatMap(({ parameterName }) => {
    const name = KvxActionParameterName.create(parameterName)
    return name.kind === 'success' ? [name.value] : []
  })
  const repeated = new Set(names.filter((name, index) => names.indexOf(name) !== index))
  const target = UiButtonActionItem.target(item)
  return [
    ...Array.from(repeated, (parameterName) => ({ code: 'duplicateUiButtonActionParameter', parameterName }) as const),
    ...(target.kind === 'failure' ? [incomplete('delegatedActionKeyEmpty', [target.error.field])] : []),
    ...item.arguments.flatMap(({ parameterName, source }, index) => [
      ...parameterNameDefects(parameterName, ['arguments', index, 'parameterName']),
      ...unlessSet(source, 'argumentSourceEmpty', ['arguments', index, 'source']),
    ]),
  ]
}

function parameterNameDefects(name: string, path: RestorePath): Incomplete {
  if (KvxActionParameterName.create(name).kind === 'success') return []
  return [incomplete(isBlank(name) ? 'argumentParameterNameEmpty' : 'argumentParameterNameInvalid', path)]
}

function depthDefects(condition: UiCondition): readonly UiItemShapeDefect[] {
  const depth = uiConditionDepth(condition)
  return depth > MAX_UI_CONDITION_DEPTH ? [{ code: 'uiConditionTooDeep', depth, maxDepth: MAX_UI_CONDITION_DEPTH }] : []
}

function conditionDefects(condition: UiCondition, path: RestorePath): Incomplete {
  switch (condition.kind) {
    case 'truthy':
      return unlessSet(condition.source, 'conditionSourceEmpty', [...path, 'source'])
    case 'comparison':
      return [
        ...unlessSet(condition.lhs, 'conditionOperandEmpty', [...path, 'lhs']),
        ...unlessSet(condition.rhs, 'conditionOperandEmpty', [...path, 'rhs']),
      ]
    case 'rowElement':
      return [
        ...when(condition.source === undefined, 'conditionRowElementSourceEmpty', [...path, 'source']),
        ...unlessSet(condition.list, 'conditionRowElementListEmpty', [...path, 'list']),
      ]
    case 'and':
    case 'or':
      return [
        ...when(condition.children.length === 0, 'conditionEmptyGroup', [...path, 'children']),
        ...condition.children.flatMap((child, index) => conditionDefects(child, [...path, 'children', index])),
      ]
    case 'not':
      return conditionDefects(condition.child, [...path, 'child'])
    default:
      return assertNever(condition)
  }
}

function templateLabelDefects({ template, sources }: UiTemplateLabelItem): readonly UiItemShapeDefect[] {
  const keys = sources.map(({ key }) => key).filter((key) => !isBlank(key))
  return [
    ...uiTemplateLabelKeyMismatches(template, keys).map(
      (mismatch) => ({ code: 'uiTemplateLabelKeyMismatch', ...mismatch }) as const,
    ),
    ...(typeof template === 'string'
      ? when(isBlank(template), 'templateEmpty', ['template'])
      : localizedTemplateDefects(template)),
    ...sources.flatMap(({ key, source }, index) => [
      ...when(isBlank(key), 'templateSourceKeyEmpty', ['sources', index, 'key']),
      ...unlessSet(source, 'templateSourceValueEmpty', ['sources', index, 'source']),
    ]),
  ]
}

function localizedTemplateDefects(template: Exclude<UiLabelTemplate, string>): Incomplete {
  const entries = Object.entries(template)
  const placeholders = new Set(entries.flatMap(([, text]) => [...templateLabelPlaceholders(text)]))
  const seen = new Set<string>()
  const localeDefects = (tag: string): Incomplete => {
    const locale = canonicalizeLocale(tag)
    if (locale === undefined) return [incomplete('templateLocaleInvalid', ['template', tag])]
    const isRepeated = seen.has(locale)
    seen.add(locale)
    return when(isRepeated, 'templateLocaleDuplicate', ['template', tag])
  }
  const textDefects = (tag: string, text: string): Incomplete => {
    if (isBlank(text)) return [incomplete('templateEmpty', ['template', tag])]
    const isDifferent = templateLabelPlaceholders(text).size !== placeholders.size
    return when(isDifferent, 'templateLocalePlaceholdersDiffer', ['template', tag])
  }
  return [
    ...when(entries.length === 0, 'templateEmpty', ['template']),
    ...entries.flatMap(([tag, text]) => [...localeDefects(tag), ...textDefects(tag, text)]),
  ]
}

const isBlank = (text: string): boolean => text.trim() === ''
