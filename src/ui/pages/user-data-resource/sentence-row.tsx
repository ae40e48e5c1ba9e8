/*
 * Draws a field that is either unbound, with buttons for the ways to start, or bound, as a
 * sentence that opens into its parts. Callers supply the wording, the starting bindings and the
 * parts; the row finds the binding by the field's path, holds the open state and turns each change
 * into an edit. The wording of destinations and the add button are exported for the parts, so that
 * they look alike at both levels.
 */
import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { withFieldBinding } from '#core/editing/resources/user-data/replace-bindings.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { Button } from '#ui/kit/button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { isWithinField, useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import type { PlayerEditing } from './player-editing.ts'
import { useBindingText } from './use-binding-text.ts'

type SentenceRowProps = {
  editing: PlayerEditing
  field: Pick<PlayerField, 'slot' | 'path'>
  /** For the kinds of bindings that the field makes; others are told as everywhere. */
  sentenceOf: (binding: ValueBinding) => string | undefined
  /** What can be done with the field. */
  additions: readonly { readonly label: string; readonly binding: ValueBinding }[]
  /** The parts of the sentence. */
  partsOf: (binding: ValueBinding, put: (next: ValueBinding) => void) => ReactNode
}

/** A field whose values take several steps into the rows: closed it is a sentence, open it shows its parts. */
export function SentenceRow({ editing, field, sentenceOf, additions, partsOf }: SentenceRowProps) {
  const t = useTranslate()
  const { isEditable, question, edit } = editing
  const { slot, path } = field
  const text = fieldText(slot, languageOf(useLanguage()))
  const bindingText = useBindingText(question)
  // Starts closed where the parts can be edited, and open where they can only be read.
  const [isOpen, setIsOpen] = useState(!isEditable)
  const binding: ValueBinding | undefined = question.resource.declaredBindings.getPreferredByParameterName(path)
  // Adding, changing and removing all go through here: a binding replaces what is stored under
  // `path`, and `undefined` takes it away.
  const put = (next: ValueBinding | undefined) => edit((shown) => withFieldBinding(shown, path, next))
  // Has to stay above the early return, because hooks must run in the same order on every render.
  // An unbound field has no parts that could be hidden, hence the second condition.
  useHiddenFields(!isOpen && binding !== undefined, {
    holds: (hidden) => isWithinField(hidden, { path }),
    open: () => setIsOpen(true),
  })
  if (binding === undefined) {
    // The labels serve as keys, so two additions of one field must not share a label. An editable
    // field with nothing to add shows a text instead of buttons.
    return (
      <FieldRow field={{ path }} {...text}>
        {isEditable && additions.length > 0 ? (
          <div className="flex flex-wrap gap-1">
            {additions.map(({ label, binding: added }) => (
              <AddButton
                key={label}
                label={label}
                onAdd={() => {
                  put(added)
                  // An editable row starts closed, so without this the parts of the new binding,
                  // which may still need choices, would be out of sight.
                  setIsOpen(true)
                }}
              />
            ))}
          </div>
        ) : (
          <span className="py-1 text-muted">
            {t(isEditable ? 'pages:resource.property.none' : 'pages:userDataResourceEditor.notRead')}
          </span>
        )}
      </FieldRow>
    )
  }
  // A binding that `sentenceOf` does not know falls back to the general text, so it still has a
  // row and can be removed.
  return (
    <>
      <FieldRow
        field={{ path }}
        {...text}
        group={{ isOpen, onToggle: setIsOpen }}
        end={isEditable && <RemoveButton name={text.label} onRemove={() => put(undefined)} />}
      >
        <span className="min-w-0 select-text break-words py-1">{sentenceOf(binding) ?? bindingText(binding)}</span>
      </FieldRow>
      {isOpen && partsOf(binding, put)}
    </>
  )
}

/**
 * The object is passed whole to the `goesInto` message, so its member names are the names of that
 * message's parameters.
 */
type Destination = { readonly value: string; readonly property: string }

/** Where values go, as in "Count → Item.owned". */
export const destinationsText = (t: Translate, destinations: readonly Destination[]): string =>
  destinations.length === 0
    ? t('pages:userDataResourceEditor.nothingYet')
    : NameList.format(
        t,
        destinations.map((destination) => t('pages:userDataResourceEditor.goesInto', destination)),
      )

/**
 * The icon is hidden from assistive technology, so the label alone names the button. The test id
 * is the same for all of them.
 */
export function AddButton({ label, onAdd }: { label: string; onAdd: () => void }) {
  return (
    <Button variant="quiet" size="small" onClick={onAdd} testId="add-part">
      <Plus aria-hidden="true" />
      {label}
    </Button>
  )
}
