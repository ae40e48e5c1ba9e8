/*
 * Draws the form row of a field that holds a single value and turns what the user does there into
 * edits of the bindings. The value itself is not kept here: it is read from the bindings on each
 * render, and local state only says that an empty field is open or that a row property is being
 * picked. These flags, the binding and whether the slot accepts null decide between a "not set"
 * text, a read-only text and an editor. Changes leave through put, which gives the context's edit
 * function an updater over all bindings.
 */
import { useContext, useEffect, useRef, useState } from 'react'
import type { CatalogDefaultValue } from '#core/catalog/models/model-catalog.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import { createBindingDraftReader } from '#core/editing/bindings/draft-reader.ts'
import { isSwitchableBindingKind, resolveBindingKindSwitch } from '#core/editing/bindings/kind-switch.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { Switch } from '#ui/kit/fields/check-box.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { VALUE_ATTRIBUTE } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { valueText } from '#ui/pages/value-editors/value-text.ts'
import { BindingEditingContext } from './binding-editing.ts'
import type { BindingFieldProps } from './binding-field-props.ts'
import { BindingText } from './binding-text.tsx'
import { BindingValue } from './binding-value.tsx'
import { enterValue, filledField } from './field-changes.ts'
import { isFilled } from './filled-binding.ts'
import { offeredSources } from './offered-sources.ts'
import { sensibleChoices } from './property-options.ts'

/** A field that one value fills. */
export function ScalarField({ field: slot, path, bindings, level = 0, label, note, end }: BindingFieldProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const editing = useContext(BindingEditingContext)
  const { scope, isEditable, rows, edit } = editing
  const binding = createBindingDraftReader(bindings).at(path)
  /** Somebody has switched the field on or works in it, though nothing stands there yet. */
  const [isOpen, setIsOpen] = useState(false)
  // While this is true the source reads as domainProperty, although the stored binding is still
  // the previous one. It ends when a property is chosen, another source is taken or the switch is
  // used.
  const [isChoosing, setIsChoosing] = useState(false)
  const place = useRef<HTMLDivElement>(null)
  const put = (next: RuntimeValueBinding) => edit((all) => enterValue(all, next))
  // The control exists only after the render that opens the field, so focus moves in an effect and
  // not in the click handler. It runs when isOpen changes, so typing in a field that is already
  // open does not move the focus again.
  useEffect(() => {
    if (!isOpen) return
    const control = place.current?.querySelector<HTMLElement>(`[${VALUE_ATTRIBUTE}] :is(input, textarea, button)`)
    if (control) moveFocus(control)
  }, [isOpen])

  const field = filledField(scope, path, slot.type)
  const text = fieldText(slot, language)
  const isOptional = acceptsNull(slot)
  const isSet = isFilled(binding)
  // A required field shows its editor even while empty. An optional one without a value stays
  // closed until one of the two flags is set.
  const isShown = isSet || isOpen || isChoosing || !isOptional
  // A missing binding and a skip binding both count as static, so an empty field starts out as one
  // to type into.
  const kind = binding === undefined || binding.kind === 'skip' ? 'static' : binding.kind
  const source = isChoosing ? 'domainProperty' : kind
  return (
    <FieldRow
      field={{ scope, path }}
      label={label ?? text.label}
      name={label === undefined ? text.name : undefined}
      tip={text.tip}
      note={note}
      isRequired={!isOptional && label === undefined}
      level={level}
      onLeave={() => setIsOpen(false)}
      end={
        end ??
        (isEditable && isOptional && (
          <Switch
            aria-label={label ?? text.label}
            checked={isShown}
            onCheckedChange={(isOn) => {
              // Switching on only opens the field and writes nothing, so leaving it untouched
              // closes it with the bindings as they were. The choosing flag is cleared too, since
              // it alone would keep the field shown after switching off.
              setIsOpen(isOn)
              setIsChoosing(false)
              if (!isOn) put(staticValueBinding(path, null))
            }}
          />
        ))
      }
    >
      {!isShown || (!isEditable && !isSet) ? (
        <span className="py-1 text-muted">
          {isTelling(slot.defaultValue)
            ? t('pages:resource.notSetDefault', { value: valueText(slot.defaultValue, slot, language) })
            : t('pages:resource.notSet')}
        </span>
      ) : !isEditable ? (
        binding && <BindingText binding={binding} type={slot.type} name={slot.name} />
      ) : (
        <div ref={place}>
          <SourceField
            source={source}
            // Elements of a list are typed one after the other.
            startsWithSource={!isSet && !isOptional && end === undefined && field.fillsModelRow && rows.hasRows}
            sources={() => offeredSources(field, source, rows)}
            onChooseSource={(newKind) => {
              if (!isSwitchableBindingKind(newKind)) return
              const choices = sensibleChoices(field, editing)
              const outcome = resolveBindingKindSwitch({ newKind, path, current: binding, slot, choices })
              // With "choose" nothing is written until a property is picked. With "set" and
              // "unset" the field is held open, because after an unset an optional field would
              // otherwise close at once.
              setIsChoosing(outcome.kind === 'choose')
              setIsOpen(outcome.kind !== 'choose')
              if (outcome.kind === 'set') put(outcome.value)
              else if (outcome.kind === 'unset') put(staticValueBinding(path, null))
            }}
          >
            <BindingValue
              field={field}
              name={slot.name}
              binding={binding}
              isChoosing={isChoosing}
              onChange={(next) => {
                // Who has emptied the field goes on in it.
                if (!isFilled(next)) setIsOpen(true)
                put(next)
              }}
              onChosen={() => setIsChoosing(false)}
            />
          </SourceField>
        </div>
      )}
    </FieldRow>
  )
}

/** What is left out is off anyway, and nobody reads the whole name of a resource. */
const isTelling = (value: CatalogDefaultValue | undefined): value is CatalogDefaultValue =>
  value !== undefined && value !== false && value !== '' && !String(value).includes('{')
