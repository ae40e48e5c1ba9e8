/*
 * Turns the checked source into the text of the JSON files, three for each service: models,
 * actions and transactions. Each stored object is built with its keys in the order in which they
 * are to appear in the file, so moving a property here changes the output. `undefined` and `null`
 * differ on purpose: JSON leaves out a key that is undefined and writes one that is null. The
 * texts come from the lookups in found-texts.ts, and one service gets an older form at several
 * points.
 */
import type { CatalogSource, FolderFiles } from './catalog-source.ts'
import { type FieldText, type FoundText, findFieldTexts, findModelText, findValueLabel } from './found-texts.ts'
import type { SourceAction, SourceKey, SourceModel } from './service-source.ts'
import type { Language, WrittenText } from './source-lines.ts'

/** The models of this service are stored in an older form: no Korean, no conditions, `listable` before the data kinds. */
const OLDER_FORM = 'transaction'

/** The models and actions of every service, in the form and order in which the application reads them. */
export function storedFiles(source: CatalogSource): FolderFiles {
  const files = new Map<string, string>()
  for (const [service, { models, actions }] of source.services) {
    // Both lists are filtered from the same map, so each action lands in exactly one of the two
    // files, in source order.
    const storedActions = (isListed: (action: SourceAction) => boolean) =>
      [...actions.values()].filter(isListed).map((action) => [action.name, storedAction(source, service, action)])
    const contents = {
      models: Array.from(models, ([name, model]) => [name, storedModel(source, service, model)]),
      actions: storedActions(isOperation),
      transactions: storedActions((action) => !isOperation(action)),
    }
    for (const [name, entries] of Object.entries(contents)) {
      files.set(`${service}/${name}.json`, toJson(Object.fromEntries(entries)))
    }
  }
  return files
}

const isOperation = ({ category }: SourceAction): boolean => category === 'operation'

/**
 * The final line feed is part of the stored form, which the tests compare character by character.
 */
export const toJson = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

function storedModel(source: CatalogSource, service: string, model: SourceModel) {
  const { parent, masterData, masterDataOptional, dataKind, listable, parentKeys, keys } = model
  // A model without a data kind has false for both.
  const dataKinds = { isMasterData: dataKind === 'master', isUserData: dataKind === 'user' }
  return {
    description: storedText(findModelText(source.common, model), service),
    parent: parent ?? null,
    masterData,
    masterDataOptional: masterDataOptional || undefined,
    ...(service === OLDER_FORM ? { listable, ...dataKinds } : { ...dataKinds, listable }),
    parentKeys: parentKeys.map(storedKey),
    keys: keys.map(storedKey),
    properties: storedFields(source, service, model),
  }
}

const storedKey = ({ externalName, fieldName, type }: SourceKey) => ({
  external_name: externalName,
  field_name: fieldName,
  type,
})

/**
 * An operation goes without its category, as the file it stands in already tells it. The
 * transactions file mixes verify, consume and acquire, so there it is written.
 */
const storedAction = (source: CatalogSource, service: string, action: SourceAction) => ({
  category: isOperation(action) ? undefined : action.category,
  model: action.model,
  description: storedText(action, service),
  parameters: storedFields(source, service, action),
})

const storedFields = (source: CatalogSource, service: string, owner: SourceModel | SourceAction) =>
  Object.fromEntries(
    findFieldTexts(source, service, owner).map((text) => [text.field.name, storedField(source, service, text)]),
  )

function storedField({ common }: CatalogSource, service: string, { field, ...text }: FieldText) {
  // A value without a label of its own gets the one that findValueLabel finds for it.
  const labels = Array.from(field.values, ([value, { label }]) => {
    const title = findValueLabel(common, value, label)
    return [value, storedText({ title, explanation: [] }, service)]
  })
  // `values` is missing for a field that is no enumeration, and an empty object for one that takes
  // any value and lists none.
  return {
    type: field.type,
    description: storedText(text, service),
    required: field.required,
    zuqFormat: field.zuqFormat,
    values: labels.length > 0 || field.takesAnyValue ? Object.fromEntries(labels) : undefined,
    default: field.defaultValue,
    me: field.me,
    condition: service === OLDER_FORM ? undefined : (field.condition ?? null),
  }
}

/** The title and, after an empty line, the explanation. Nothing is written while a title is missing. */
function storedText({ title, explanation }: FoundText, service: string): Partial<WrittenText> {
  const textIn = (language: Language): string => {
    // The title "Level" with the paragraphs "A." and "B." gives "Level", an empty line, "A." and
    // "B.". Without an explanation the title stands alone, with no line feed after it.
    const paragraphs = explanation.map((text) => text[language])
    return [title?.[language] ?? '', ...(paragraphs.length > 0 ? ['', ...paragraphs] : [])].join('\n')
  }
  // An undefined `ko` vanishes from the JSON.
  return { ja: textIn('ja'), en: textIn('en'), ko: service === OLDER_FORM ? undefined : textIn('ko') }
}
