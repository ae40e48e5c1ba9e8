import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { UnverifiedKvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { type PackageId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import { UnverifiedComponentClassName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { UiCondition } from './condition.ts'
import { templateLabelPlaceholders, type UiLabelTemplate } from './template-label.ts'
import { UiValueSource } from './value-source.ts'

type CommonFields = {
  readonly id: UiComponentItemId
  /** What the author calls the item. */
  readonly name: string
  readonly componentClassName: UnverifiedComponentClassName
  readonly description?: string
}

type UiLabelItem = CommonFields & {
  readonly kind: 'label' | 'countdown'
  readonly source: UiValueSource
  readonly fallbackText?: string
}

type UiValueItem = CommonFields & { readonly kind: 'value'; readonly source: UiValueSource }

const IMAGE_MODES = ['spriteResourcePath'] as const

/** How an image finds its sprite. */
export type UiImageMode = (typeof IMAGE_MODES)[number]

type UiImageItem = CommonFields & {
  readonly kind: 'image'
  readonly source: UiValueSource
  readonly imageMode: UiImageMode
  /** An empty text is a fallback too. */
  readonly fallback?: string
}

export type UiGaugeItem = CommonFields & {
  readonly kind: 'gauge'
  readonly current: UiValueSource
  readonly max: UiValueSource
  readonly min?: UiValueSource
  readonly clamp?: boolean
}

type UiButtonArgument = {
  readonly parameterName: UnverifiedKvxActionParameterName
  readonly source: UiValueSource
}

/** The two fields name one delegated action of what the component shows. */
type UiButtonTarget = { readonly targetResource: ExternalResourceRef; readonly targetActionKey: ActionKey }

export type UiButtonActionItem = CommonFields &
  Partial<UiButtonTarget> & { readonly kind: 'buttonAction'; readonly arguments: readonly UiButtonArgument[] }

export type UiToggleItem = CommonFields & {
  readonly kind: 'activeToggle' | 'interactable'
  readonly condition: UiCondition
}

/** Fills the placeholder of that name. */
export type UiTemplateSource = { readonly key: string; readonly source: UiValueSource }

export type UiTemplateLabelItem = CommonFields & {
  readonly kind: 'templateLabel'
  readonly template: UiLabelTemplate
  readonly sources: readonly UiTemplateSource[]
  readonly fallbackText?: string
}

/** One generated Unity component, which shows or drives one aspect. It may still be incomplete. */
export type UiComponentItem =
  UiLabelItem | UiValueItem | UiImageItem | UiGaugeItem | UiButtonActionItem | UiToggleItem | UiTemplateLabelItem

export type UiComponentItemKind = UiComponentItem['kind']

/** A place of an item that takes a value. The operands of a condition are found by its facts. */
export type UiSourceSlot = { readonly source: UiValueSource } & (
  | { readonly kind: 'singleSource' | 'gaugeCurrent' | 'gaugeMax' | 'gaugeMin' }
  | { readonly kind: 'templateSource'; readonly key: string }
  | {
      readonly kind: 'buttonArgument'
      readonly index: number
      readonly parameterName: UnverifiedKvxActionParameterName
    }
)

type UiButtonTargetMissing = {
  readonly kind: 'uiButtonTargetMissing'
  readonly field: 'targetResource' | 'targetActionKey'
}

const DEFAULT_GAUGE_MAX = 100

const COMMON_FIELDS = ['id', 'name', 'componentClassName', 'description']

const ITEM_FIELDS: Readonly<Record<UiComponentItemKind, readonly string[]>> = {
  label: [...COMMON_FIELDS, 'source', 'fallbackText'],
  value: [...COMMON_FIELDS, 'source'],
  countdown: [...COMMON_FIELDS, 'source', 'fallbackText'],
  image: [...COMMON_FIELDS, 'source', 'imageMode', 'fallback'],
  gauge: [...COMMON_FIELDS, 'current', 'max', 'min', 'clamp'],
  buttonAction: [...COMMON_FIELDS, 'targetResource', 'targetActionKey', 'arguments'],
  activeToggle: [...COMMON_FIELDS, 'condition'],
  interactable: [...COMMON_FIELDS, 'condition'],
  templateLabel: [...COMMON_FIELDS, 'template', 'sources', 'fallbackText'],
}

export const UiButtonActionItem = {
  target({ targetResource, targetActionKey }: UiButtonActionItem): Result<UiButtonTarget, UiButtonTargetMissing> {
    if (targetResource === undefined) return missingTarget('targetResource')
    if (targetActionKey === undefined) return missingTarget('targetActionKey')
    return Result.success({ targetResource, targetActionKey })
  },
}

const missingTarget = (field: UiButtonTargetMissing['field']): Result<never, UiButtonTargetMissing> =>
  Result.failure({ kind: 'uiButtonTargetMissing', field })

export const isUiConditionDrivenItem = (item: UiComponentItem): item is UiToggleItem =>
  item.kind === 'activeToggle' || item.kind === 'interactable'

export const UiComponentItem = {
  sources: uiComponentItemSources,
  templateLabelPlaceholders,
  renamePackageId(item: UiComponentItem, oldId: PackageId, newId: PackageId): UiComponentItem {
    if (item.kind !== 'buttonAction' || item.targetResource === undefined) return item
    const targetResource = ExternalResourceRef.renamePackageId(item.targetResource, oldId, newId)
    return targetResource === item.targetResource ? item : { ...item, targetResource }
  },

  toSnapshotDto: (item: UiComponentItem): UiComponentItem => storedForm(item),

  restore(json: unknown): Result<UiComponentItem, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'UI component item', ITEM_FIELDS, 'UI component item kind')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const common = Result.combine({
      name: () => RestoreError.textAt(['name'], fields.name),
      componentClassName: () =>
        Result.map(
          RestoreError.textAt(['componentClassName'], fields.componentClassName),
          UnverifiedComponentClassName,
        ),
      description: () => Result.map(optionalTextAt(fields, 'description'), (text) => text || undefined),
      id: () => RestoreError.parseAt(['id'], fields.id, UiComponentItemId),
    })
    if (common.kind === 'failure') return common
    return Result.map(restoreKindFields(fields, common.value), storedForm)
  },
}

/** An item of the kind on which nothing is chosen yet. */
export function emptyUiComponentItem(kind: UiComponentItemKind, id = UiComponentItemId.generate()): UiComponentItem {
  const common = { id, name: '', componentClassName: UnverifiedComponentClassName('') }
  const { unset } = UiValueSource
  switch (kind) {
    case 'label':
    case 'value':
    case 'countdown':
      return { kind, ...common, source: unset }
    case 'image':
      return { kind, ...common, source: unset, imageMode: 'spriteResourcePath' }
    case 'gauge':
      return { kind, ...common, current: unset, max: { kind: 'literal', value: DEFAULT_GAUGE_MAX } }
    case 'buttonAction':
      return { kind, ...common, arguments: [] }
    case 'activeToggle':
    case 'interactable':
      return { kind, ...common, condition: UiCondition.empty('truthy') }
    case 'templateLabel':
      return { kind, ...common, template: '', sources: [] }
    default:
      return assertNever(kind)
  }
}

export function uiComponentItemSources(item: UiComponentItem): readonly UiSourceSlot[] {
  switch (item.kind) {
    case 'label':
    case 'value':
    case 'countdown':
    case 'image':
      return [{ kind: 'singleSource', source: item.source }]
    case 'gauge':
      return [
        { kind: 'gaugeCurrent', source: item.current },
        { kind: 'gaugeMax', source: item.max },
        ...(item.min === undefined ? [] : [{ kind: 'gaugeMin', source: item.min } as const]),
      ]
    case 'templateLabel':
      return item.sources.map(({ key, source }) => ({ kind: 'templateSource', key, source }))
    case 'buttonAction':
      return item.arguments.map(({ parameterName, source }, index) => ({
        kind: 'buttonArgument',
        index,
        parameterName,
        source,
      }))
    case 'activeToggle':
    case 'interactable':
      return []
    default:
      return assertNever(item)
  }
}

/** The fields in the order of the file, without those that are absent. */
function storedForm(item: UiComponentItem): UiComponentItem {
  const { id, name, componentClassName, description } = item
  const common = { id, name, componentClassName, ...(description !== undefined && { description }) }
  const { toSnapshotDto } = UiValueSource
  switch (item.kind) {
    case 'label':
    case 'countdown':
      return { kind: item.kind, ...common, source: toSnapshotDto(item.source), ...fallbackTextOf(item) }
    case 'value':
      return { kind: item.kind, ...common, source: toSnapshotDto(item.source) }
    case 'image': {
      const { kind, imageMode, fallback } = item
      const source = toSnapshotDto(item.source)
      return { kind, ...common, source, imageMode, ...(fallback !== undefined && { fallback }) }
    }
    case 'gauge': {
      const { kind, min, clamp } = item
      return {
        kind,
        ...common,
        current: toSnapshotDto(item.current),
        max: toSnapshotDto(item.max),
        ...(min !== undefined && { min: toSnapshotDto(min) }),
        ...(clamp !== undefined && { clamp }),
      }
    }
    case 'buttonAction': {
      const { kind, targetResource, targetActionKey } = item
      return {
        kind,
        ...common,
        ...(targetResource !== undefined && { targetResource }),
        ...(targetActionKey !== undefined && { targetActionKey }),
        arguments: item.arguments.map(({ parameterName, source }) => ({
          parameterName,
          source: toSnapshotDto(source),
        })),
      }
    }
    case 'activeToggle':
    case 'interactable':
      return { kind: item.kind, ...common, condition: UiCondition.toSnapshotDto(item.condition) }
    case 'templateLabel': {
      const sources = item.sources.map(({ key, source }) => ({ key, source: toSnapshotDto(source) }))
      return { kind: item.kind, ...common, template: item.template, sources, ...fallbackTextOf(item) }
    }
    default:
      return assertNever(item)
  }
}

const fallbackTextOf = ({ fallbackText }: { readonly fallbackText?: string }) =>
  fallbackText === undefined ? {} : { fallbackText }

type Fields = Readonly<Record<string, unknown>>
type Restored<Item> = Result<Item, RestoreError>

function restoreKindFields(fields: Fields, common: CommonFields): Restored<UiComponentItem> {
  const { kind } = fields
  switch (kind) {
    case 'label':
    case 'countdown':
      return Result.map(
        Result.combine({
          source: () => sourceAt(fields, 'source'),
          fallbackText: () => optionalTextAt(fields, 'fallbackText'),
        }),
        (members) => ({ kind, ...common, ...members }),
      )
    case 'value':
      return Result.map(sourceAt(fields, 'source'), (source) => ({ kind, ...common, source }))
    case 'image':
      return restoreImage(fields, common)
    case 'gauge':
      return restoreGauge(fields, common)
    case 'buttonAction':
      return restoreButtonAction(fields, common)
    case 'activeToggle':
    case 'interactable':
      return Result.map(RestoreError.at(['condition'], UiCondition.restore(fields.condition)), (condition) => ({
        kind,
        ...common,
        condition,
      }))
    case 'templateLabel':
      return restoreTemplateLabel(fields, common)
    default:
      return invariantViolation('Invariant violation: the kind of the item was checked')
  }
}

const restoreImage = (fields: Fields, common: CommonFields): Restored<UiImageItem> =>
  Result.map(
    Result.combine({
      imageMode: () => RestoreError.oneOfAt(['imageMode'], fields.imageMode, IMAGE_MODES, 'image mode'),
      fallback: () => optionalTextAt(fields, 'fallback'),
      source: () => sourceAt(fields, 'source'),
    }),
    (members) => ({ kind: 'image', ...common, ...members }),
  )

const restoreGauge = (fields: Fields, common: CommonFields): Restored<UiGaugeItem> =>
  Result.map(
    Result.combine({
      clamp: () => RestoreError.optionalAt(['clamp'], fields.clamp, (clamp) => RestoreError.booleanAt([], clamp)),
      current: () => sourceAt(fields, 'current'),
      max: () => sourceAt(fields, 'max'),
      min: () => RestoreError.optionalAt(['min'], fields.min, UiValueSource.restore),
    }),
    ({ min, ...members }) => ({ kind: 'gauge', ...common, ...members, min: min?.kind === 'unset' ? undefined : min }),
  )

const restoreButtonAction = (fields: Fields, common: CommonFields): Restored<UiButtonActionItem> =>
  Result.map(
    Result.combine({
      targetResource: () =>
        RestoreError.optionalAt(['targetResource'], fields.targetResource, ExternalResourceRef.restore),
      targetActionKey: () => RestoreError.optionalParseAt(['targetActionKey'], fields.targetActionKey, ActionKey),
      arguments: () => RestoreError.traverseArray(['arguments'], fields.arguments, restoreButtonArgument),
    }),
    (members) => ({ kind: 'buttonAction', ...common, ...members }),
  )

const restoreButtonArgument = storedRecord('record', () => ({
  source: Stored.inner(UiValueSource.restore),
  parameterName: (path, name) => Result.map(Stored.text(path, name), UnverifiedKvxActionParameterName),
}))

const restoreTemplateLabel = (fields: Fields, common: CommonFields): Restored<UiTemplateLabelItem> =>
  Result.map(
    Result.combine({
      template: () => RestoreError.at(['template'], restoreTemplate(fields.template)),
      fallbackText: () => optionalTextAt(fields, 'fallbackText'),
      sources: () => RestoreError.traverseArray(['sources'], fields.sources, restoreTemplateSource),
    }),
    (members) => ({ kind: 'templateLabel', ...common, ...members }),
  )

function restoreTemplate(json: unknown): Restored<UiLabelTemplate> {
  if (!isPlainObject(json)) return RestoreError.textAt([], json)
  const texts = Result.traverse(Object.entries(json), ([locale, text]) =>
    Result.map(RestoreError.textAt([locale], text), (checked): [string, string] => [locale, checked]),
  )
  return Result.map(texts, (entries) => Object.fromEntries(entries))
}

const restoreTemplateSource = storedRecord('record', () => ({
  key: Stored.text,
  source: Stored.inner(UiValueSource.restore),
}))

const sourceAt = (fields: Fields, name: string): Restored<UiValueSource> =>
  RestoreError.at([name], UiValueSource.restore(fields[name]))

const optionalTextAt = (fields: Fields, name: string): Restored<string | undefined> =>
  RestoreError.optionalAt([name], fields[name], (text) => RestoreError.textAt([], text))
