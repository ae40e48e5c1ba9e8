import { LANGUAGES } from '#core/messages/language.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { UiTemplateLabelItem, UiTemplateSource } from '#core/model/ui-components/component-item.ts'
import { templateLabelPlaceholders, type UiLabelTemplate } from '#core/model/ui-components/template-label.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { withItemFor } from '#core/values/collections/list-change.ts'

/** In the order in which the texts have them. */
export const placeholdersOf = (template: UiLabelTemplate): readonly string[] => [
  ...new Set(
    (typeof template === 'string' ? [template] : Object.values(template)).flatMap((text) => [
      ...templateLabelPlaceholders(text),
    ]),
  ),
]

export const inEachLanguage = (template: UiLabelTemplate): UiLabelTemplate =>
  typeof template === 'string' ? Object.fromEntries(LANGUAGES.map((language) => [language, template])) : template

/** The English text, or the first one that is there. */
export const inOneLanguage = (template: UiLabelTemplate): UiLabelTemplate =>
  typeof template === 'string'
    ? template
    : ([template.en, ...Object.values(template)].find((text) => text !== undefined && text !== '') ?? '')

/** What stands in the text for a name. Without a value the name goes. */
export const withTemplateSource = (
  item: UiTemplateLabelItem,
  key: string,
  source: UiValueSource | undefined,
): UiTemplateLabelItem => ({
  ...item,
  sources: withItemFor(item.sources, (each) => each.key === key, source && { key, source }),
})

/**
 * The item with another text and a value for each name in it. The name of a property gets that property; one that was only
 * written otherwise keeps its value.
 */
export function withTemplate(
  item: UiTemplateLabelItem,
  template: UiLabelTemplate,
  properties: readonly DomainTypeProperty[],
): UiTemplateLabelItem {
  const [before, after] = [placeholdersOf(item.template), placeholdersOf(template)]
  const gone = before.filter((key) => !after.includes(key))
  const added = after.filter((key) => !before.includes(key))
  const renamed = gone.length === 1 && added.length === 1
  const sourceOf = (key: string, earlier: UiValueSource): UiValueSource => {
    const property = properties.find(({ name }) => name === key)
    return property ? UiValueSource.property(property.id) : earlier
  }
  const kept = item.sources.flatMap((entry): readonly UiTemplateSource[] => {
    if (!gone.includes(entry.key)) return [entry]
    return renamed ? added.map((key) => ({ ...entry, key, source: sourceOf(key, entry.source) })) : []
  })
  const missing = added.filter((key) => !kept.some((entry) => entry.key === key))
  return {
    ...item,
    template,
    sources: [...kept, ...missing.map((key) => ({ key, source: sourceOf(key, UiValueSource.unset) }))],
  }
}
