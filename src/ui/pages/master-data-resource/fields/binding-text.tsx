/*
 * Shows what fills a field as read-only text: the kind of the binding decides how the text is
 * made, and the labels of properties and formulas come from the rows in BindingEditingContext. A
 * resource key is handed to ResourceKeyText instead.
 */
import { useContext } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { languageOf } from '#core/messages/language.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { valueText } from '#ui/pages/value-editors/value-text.ts'
import { BindingEditingContext } from './binding-editing.ts'
import { ResourceKeyText } from './resource-key-text.tsx'

type BindingTextProps = { binding: RuntimeValueBinding; type: CatalogSchemaType; name: string }

/** What fills a field, where nobody can change it. */
export function BindingText({ binding, type, name }: BindingTextProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { rows } = useContext(BindingEditingContext)
  // Skip is looked up under the key of static, but neither shows the result, as the span below
  // leaves the source out for both.
  const source = t(`pages:resource.source.kind.${binding.kind === 'skip' ? 'static' : binding.kind}`)
  const textOf = (): string => {
    switch (binding.kind) {
      case 'static':
        return valueText(binding.value, { type, name }, language)
      case 'placeholder':
        return binding.value
      case 'domainProperty':
        return rows.labelOf(binding.source)
      case 'domainProperties':
        return binding.sources.map(rows.labelOf).join(', ')
      case 'expression':
        return rows.formulaText(binding)
      case 'resourceKey':
      case 'skip':
        return t('pages:resource.notSet')
    }
  }
  // This returns before textOf is called, so the resourceKey case above only keeps the switch
  // complete for its string result.
  if (binding.kind === 'resourceKey') return <ResourceKeyText path={binding.parameterName} />
  return (
    <span className="min-w-0 select-text break-words py-1">
      {textOf()}
      {binding.kind !== 'static' && binding.kind !== 'skip' && <span className="ml-2 text-muted">{source}</span>}
    </span>
  )
}
