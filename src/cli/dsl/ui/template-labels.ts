/*
 * Builds the stored fields of a label whose text is a template with placeholders filled from named
 * sources. A template is either one string or a text for each language; the latter is parsed and
 * its languages are compared with each other first. The placeholders are then matched against the
 * keys of `sources`. Problems are pushed as errors and the fields are returned regardless, so one
 * pass can report them all.
 */
import type { UiItemSpec } from '#cli/dsl/module/definition-types.ts'
import {
  templateLabelPlaceholders,
  type UiLabelTemplate,
  uiTemplateLabelKeyMismatches,
} from '#core/model/ui-components/template-label.ts'
import { LocalizedStringValue } from '#core/values/types/localized-string-value.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { type UiItemContext, uiValueSource } from './ui-sources.ts'

export function templateLabelFields(site: UiItemContext, item: UiItemSpec<'templateLabel'>): StoredRecord {
  const { componentClassName, sources, fallbackText } = item
  const template = typeof item.template === 'string' ? item.template : localizedTemplate(site, item)
  // A localized template that was refused isn't matched against the sources, since its
  // placeholders can't be read and the refusal is already reported.
  const mismatches = template === undefined ? [] : uiTemplateLabelKeyMismatches(template, Object.keys(sources))
  for (const { reason: direction, key } of mismatches) {
    const { typeName } = site
    site.context.errors.push({
      kind: 'uiComponentTemplateLabelKeyMismatch',
      typeName,
      componentClassName,
      direction,
      key,
    })
  }
  // After a refusal the template is kept as written, so this function never drops the item.
  return {
    template: template ?? item.template,
    sources: Object.entries(sources).map(([key, source]) => ({
      key,
      source: uiValueSource(site, source, componentClassName),
    })),
    ...(fallbackText !== undefined && { fallbackText }),
  }
}

/** One text for each language, all with the same placeholders. Nothing for what is no such text. */
function localizedTemplate(
  { context, typeName }: UiItemContext,
  { template, componentClassName }: UiItemSpec<'templateLabel'>,
): UiLabelTemplate | undefined {
  const texts = LocalizedStringValue.parse(template)
  // A text without any language parses well but is refused too, with an issue kind of its own.
  if (texts.kind === 'failure' || texts.value.length === 0) {
    const issue = texts.kind === 'failure' ? texts.error : { kind: 'noLocale' }
    context.errors.push({ kind: 'uiComponentTemplateLabelLocaleInvalid', typeName, componentClassName, issue })
    return undefined
  }
  const placeholders = texts.value.map(({ locale, text }) => ({ locale, keys: templateLabelPlaceholders(text) }))
  // The union over all languages is the measure, so no language serves as the reference. If "en"
  // uses a and b while "ja" uses just a, the union is a and b, and one error names "ja" with key
  // b.
  const allKeys = new Set(placeholders.flatMap(({ keys }) => [...keys]))
  for (const { locale, keys } of placeholders) {
    for (const key of allKeys) {
      if (keys.has(key)) continue
      context.errors.push({
        kind: 'uiComponentTemplateLabelLocalePlaceholderMissing',
        typeName,
        componentClassName,
        locale,
        key,
      })
    }
  }
  return LocalizedStringValue.toStored(texts.value)
}
