/*
 * Lets the user choose the name of an action and stores it as a static value at the path of the
 * field. Reading goes through the bindings in the props, writing through `edit` from the context,
 * so the field works only under a provider: the default context ignores edits.
 */
import { useContext } from 'react'
import { createBindingDraftReader } from '#core/editing/bindings/draft-reader.ts'
import { putBinding } from '#core/editing/bindings/put-binding.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { ActionSelector } from '#ui/pages/value-editors/action-selector.tsx'
import { BindingEditingContext } from './binding-editing.ts'
import type { BindingFieldProps } from './binding-field-props.ts'

type ActionNameFieldProps = BindingFieldProps & { readonly category: ActionCategory }

/** Which action an object holds that stands for one, such as what a player gets with a message. */
export function ActionNameField({ field, path, bindings, level, category }: ActionNameFieldProps) {
  const { scope, edit } = useContext(BindingEditingContext)
  const { label, name, tip } = fieldText(field, languageOf(useLanguage()))
  // Nothing may be bound at the path, or something other than fixed text. Both show as an empty
  // choice, and picking an action then puts a static binding there.
  const binding = createBindingDraftReader(bindings).at(path)
  return (
    <FieldRow field={{ scope, path }} label={label} name={name} tip={tip} isRequired level={level ?? 0}>
      <ActionSelector
        category={category}
        value={binding?.kind === 'static' && typeof binding.value === 'string' ? binding.value : ''}
        onChange={(actionName) => edit((all) => putBinding(all, staticValueBinding(path, actionName)))}
        label={label}
        portaled
      />
    </FieldRow>
  )
}
