import { CatalogTypeParser, type CatalogTypeTerminal } from '#core/catalog/schema/catalog-type.ts'
import { type CatalogSource, findSourceModel, modelNamedByType } from './catalog-source.ts'
import type { CommonTexts } from './common-texts.ts'
import type { SourceAction, SourceField, SourceModel } from './service-source.ts'
import { inEveryLanguage, type SharedText, type WrittenText } from './source-lines.ts'

/** What the window shows for a thing; without a title where that is still to write. */
export type FoundText = { readonly title?: WrittenText; readonly explanation: readonly WrittenText[] }

export type FieldText = FoundText & {
  readonly field: SourceField
  /** What still owes the title that the field would share. */
  readonly owedBy?: string
}

/** Stands for the title of the model that has the property. */
export const MODEL_TITLE = '{model}'

/** Texts made from the title of the model that a type names, for one value and for a list. */
const TITLES_BY_TYPE: Readonly<
  Record<Exclude<CatalogTypeTerminal['kind'], 'primitive'>, { readonly one: WrittenText; readonly list: WrittenText }>
> = {
  keyRef: {
    one: { en: '{model} name', ja: '{model}名', ko: '{model} 이름' },
    list: { en: '{model} names', ja: '{model}名のリスト', ko: '{model} 이름 목록' },
  },
  zuqRef: {
    one: { en: '{model} (ZUQ)', ja: '{model}（ZUQ）', ko: '{model}(ZUQ)' },
    list: { en: '{model} list (ZUQ)', ja: '{model}のリスト（ZUQ）', ko: '{model} 목록(ZUQ)' },
  },
  model: {
    one: { en: '{model}', ja: '{model}', ko: '{model}' },
    list: { en: '{model} list', ja: '{model}のリスト', ko: '{model} 목록' },
  },
}

export function findModelText(common: CommonTexts, { name, title, explanation }: SourceModel): FoundText {
  const shared = common.models.get(name)
  return {
    title: title ?? shared?.title,
    explanation: explanation.length > 0 ? explanation : (shared?.explanation ?? []),
  }
}

export const findValueLabel = (common: CommonTexts, value: string, own?: WrittenText): WrittenText | undefined =>
  own ?? common.values.get(value)?.title

/**
 * The texts of a model's properties or an action's parameters. A field without a text of its own takes that of its
 * service, else the common one, else one made from its type.
 */
export function findFieldTexts(source: CatalogSource, service: string, owner: SourceModel | SourceAction): FieldText[] {
  const { common, services } = source
  const ofService = services.get(service)?.sharedTexts
  const ofKind = owner.kind === 'model' ? common.properties : common.parameters
  return Array.from(owner.fields.values(), (field): FieldText => {
    const { name, title, explanation } = field
    if (title !== undefined) return { field, title, explanation }
    const text = ofService?.get(name) ?? ofKind.get(name) ?? common.fields.get(name)
    if (text === undefined) return { field, explanation, ...titleByType(source, service, field) }
    return {
      field,
      explanation: explanation.length > 0 ? explanation : text.explanation,
      ...titleOfSharedText(text, owner, common),
    }
  })
}

type FoundTitle = Pick<FieldText, 'title' | 'owedBy'>

function titleOfSharedText(
  { name, title }: SharedText,
  owner: SourceModel | SourceAction,
  common: CommonTexts,
): FoundTitle {
  if (title === undefined) return { owedBy: name }
  if (!title.en.includes(MODEL_TITLE)) return { title }
  const model = owner.title ?? common.models.get(owner.name)?.title
  return model === undefined ? { owedBy: owner.name } : { title: withModelTitle(title, model) }
}

/** Only where the field is named like the model: `relativeTriggerName` says more than its type `key::Trigger`. */
function titleByType(source: CatalogSource, service: string, { name, type }: SourceField): FoundTitle {
  const parsed = CatalogTypeParser.parse(type)
  const named = modelNamedByType(type, service)
  const model = named && findSourceModel(source, named)
  if (parsed === undefined || parsed.terminal.kind === 'primitive' || model === undefined) return {}
  if (saysMore(name, model.name)) return {}
  const { title } = findModelText(source.common, model)
  const form = TITLES_BY_TYPE[parsed.terminal.kind][parsed.depth > 0 ? 'list' : 'one']
  return title === undefined ? { owedBy: type } : { title: withModelTitle(form, title) }
}

const withModelTitle = (text: WrittenText, title: WrittenText): WrittenText =>
  inEveryLanguage((language) => text[language].replace(MODEL_TITLE, () => title[language]))

function saysMore(name: string, modelName: string): boolean {
  // "entr" stands for "entry" and "entries".
  const known = wordsOf(modelName).map((word) => word.slice(0, -1))
  return wordsOf(name).some((word) => !/^(id|name|model)s?$/.test(word) && !known.some((stem) => word.startsWith(stem)))
}

/** "recoverIntervalMinutes" has the words "recover", "interval" and "minutes". */
export const wordsOf = (identifier: string): string[] =>
  identifier.split(/[\W_]+|(?<=[a-z\d])(?=[A-Z])/).map((word) => word.toLowerCase())
