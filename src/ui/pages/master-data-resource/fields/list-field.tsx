/*
 * Draws the form row of a list and, while it is open, one nested Field below it for each element.
 * The bindings at the list's path decide the view: a binding there that is neither static nor skip
 * means the list is taken whole, otherwise the bindings are projected into elements. Changes go
 * through edit of the editing context as functions of the current bindings, so the content of the
 * list is not copied into state here. Local state covers the view: open or closed, a property
 * being chosen, and the new element that waits for the focus.
 */
import { Plus } from 'lucide-react'
import { useContext, useEffect, useRef, useState } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull, innerModelOrElementOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import {
  appendActionArrayElement,
  projectActionArrayElements,
  removeActionArrayElement,
} from '#core/editing/bindings/array-elements.ts'
import { createBindingDraftReader } from '#core/editing/bindings/draft-reader.ts'
import { putBindingsAt } from '#core/editing/bindings/put-binding.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { Button } from '#ui/kit/button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { type FieldGuide, FieldGuideContext, isWithinField, useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { useKeptParts } from '#ui/pages/resource/use-kept-modes.ts'
import { BindingEditingContext } from './binding-editing.ts'
import type { HolderFieldProps } from './binding-field-props.ts'
import { BindingText } from './binding-text.tsx'
import { BindingValue } from './binding-value.tsx'
import { filledField, fillFrom } from './field-changes.ts'
import { sourcesOfWhole } from './offered-sources.ts'

/**
 * Narrowed to the array kind, so that type.elementType can be read below without checking the kind
 * again.
 */
type ListType = Extract<CatalogSchemaType, { readonly kind: 'array' }>

/** A list, filled element by element or taken whole from a property. */
export function ListField({
  field: slot,
  path,
  bindings,
  level = 0,
  label,
  end,
  type,
  Field,
}: HolderFieldProps<ListType>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { scope, isEditable, rows, edit } = useContext(BindingEditingContext)
  const guide = useContext(FieldGuideContext)
  const [isOpen, setIsOpen] = useState(true)
  // True from picking a property as the source until one is chosen, another source is taken or the
  // list is removed. Nothing is stored in that time, so the bindings alone could not tell it.
  const [isChoosing, setIsChoosing] = useState(false)
  const added = useAddedElement(guide, scope)
  // Holds the bindings from before a change of source, so that a later change can hand them to
  // fillFrom.
  const { keep, kept } = useKeptParts<RuntimeValueBinding>(path)
  const field = filledField(scope, path, type)
  const whole = createBindingDraftReader(bindings).at(path)
  // While a property is being chosen the list counts as whole although whole may still be
  // undefined, which is why the code below checks both. Bindings that exist just at element paths
  // such as items[0] leave whole undefined, and the list stays one of elements.
  const isWhole = isChoosing || (whole !== undefined && whole.kind !== 'static' && whole.kind !== 'skip')
  // Empty for a list taken whole, which also removes the toggle and the rows of the elements.
  const elements = isWhole ? [] : projectActionArrayElements(bindings, path)
  const place = { scope, path }
  // A closed list does not render its elements, so a field inside has to be able to open it. The
  // row of the list itself stays visible and is therefore excluded by its path, and an empty list
  // hides nothing.
  useHiddenFields(!isOpen && elements.length > 0, {
    holds: (hidden) => hidden.path !== path && isWithinField(hidden, place),
    open: () => setIsOpen(true),
  })
  const text = fieldText(slot, language)
  // A list that is itself an element gets its position as label, such as 2. The name of its slot
  // is then left out of the row.
  const name = label ?? text.label
  const element = elementField(slot, type.elementType)
  const source = isChoosing ? 'domainProperty' : isWhole && whole !== undefined ? sourceOf(whole.kind) : 'elements'
  // A function, because the properties need searching just where the answer is used: for an empty
  // list that can be edited, and when the sources are asked for.
  const canTakeList = () => rows.hasRows && rows.choicesFor(field).length > 0
  return (
    <>
      <FieldRow
        field={place}
        label={name}
        name={label === undefined ? text.name : undefined}
        tip={text.tip}
        isRequired={!acceptsNull(slot)}
        level={level}
        group={elements.length > 0 ? { isOpen, onToggle: setIsOpen } : undefined}
        end={
          end ??
          (isEditable && isWhole && (
            <RemoveButton
              name={name}
              onRemove={() => {
                // If this stayed true, the list would still count as whole after its bindings are
                // gone, and its elements could not be added.
                setIsChoosing(false)
                edit((all) => putBindingsAt(all, path, []))
              }}
            />
          ))
        }
      >
        {isWhole && !isEditable ? (
          whole && <BindingText binding={whole} type={type} name={slot.name} />
        ) : (
          <div className="flex flex-wrap items-center gap-1">
            {isEditable && !isWhole && (
              <Button
                variant="quiet"
                size="small"
                onClick={() => {
                  // An element with an inner model starts as an empty object whose fields can be
                  // filled in; another one starts as null.
                  edit((all) =>
                    appendActionArrayElement(all, path, innerModelOrElementOf(type) === undefined ? null : {}),
                  )
                  // In a closed list the new row would not be rendered, and the focus would have
                  // nothing to go to.
                  setIsOpen(true)
                  const first = innerModelOrElementOf(type)?.properties[0]
                  // The elements are still those from before the edit, so their number is the
                  // index of the new one. With two elements in items and a first property count
                  // this gives items[2].count; without an inner model the empty array disappears
                  // in flat() and items[2] remains.
                  added.current = [`${path}[${elements.length}]`, first?.name ?? []].flat().join('.')
                }}
                testId={`add-element-${path}`}
                className="-ml-2"
              >
                <Plus aria-hidden="true" />
                {t('pages:masterDataResourceEditor.add')}
              </Button>
            )}
            {isEditable && !isWhole && elements.length === 0 && canTakeList() && (
              <Button variant="quiet" size="small" onClick={() => setIsChoosing(true)}>
                {t('pages:masterDataResourceEditor.wholeList')}
              </Button>
            )}
            {!isWhole && (!isOpen || !isEditable) && (
              <span className="py-1 text-muted">
                {t('pages:masterDataResourceEditor.elements', { count: elements.length })}
              </span>
            )}
            {isEditable && (isWhole || scope !== undefined) && (
              <SourceField
                source={source}
                sources={() => sourcesOfWhole('elements', source, { ...field, hasProperty: canTakeList() })}
                onChooseSource={(next) => {
                  // Must come before the edit below, while the elements are still there. A list
                  // that is whole already is not kept, as going from a property to a placeholder
                  // would otherwise overwrite the kept elements.
                  if (!isWhole) keep(bindings)
                  setIsChoosing(next === 'domainProperty')
                  // A property changes no bindings yet: that happens when BindingValue reports the
                  // chosen one. The other two are written at once.
                  if (next === 'elements' || next === 'placeholder') edit((all) => fillFrom(all, path, next, kept()))
                }}
              >
                {isWhole && (
                  <BindingValue
                    field={field}
                    name={slot.name}
                    binding={whole}
                    isChoosing={isChoosing}
                    onChange={(binding) => edit((all) => putBindingsAt(all, path, [binding]))}
                    onChosen={() => setIsChoosing(false)}
                  />
                )}
              </SourceField>
            )}
          </div>
        )}
      </FieldRow>
      {isOpen &&
        elements.map(({ index, path: elementPath }) => (
          <Field
            // Those behind a removed one take its place.
            key={index}
            field={element}
            path={elementPath}
            bindings={bindings}
            level={level + 1}
            label={String(index + 1)}
            end={
              isEditable ? (
                <RemoveButton
                  name={`${name} ${index + 1}`}
                  onRemove={() => edit((all) => removeActionArrayElement(all, path, index))}
                />
              ) : null
            }
          />
        ))}
    </>
  )
}

/**
 * Kinds other than these two are shown as a property. Static and skip do not get here, because
 * isWhole rules them out first.
 */
const sourceOf = (kind: string) => (kind === 'placeholder' || kind === 'expression' ? kind : 'domainProperty')

/**
 * An element keeps the name and texts of the list's slot but has its own type. The requirement is
 * replaced, so that a condition on the list is not carried over to its elements.
 */
const elementField = (list: FormField, type: CatalogSchemaType): FormField => ({
  ...list,
  type,
  requirement: Requirement.always(),
})

/** A new element has the focus in its first field. */
function useAddedElement(guide: FieldGuide, scope: string | undefined) {
  // A ref, since noting the path needs no render of its own: the edit made in the same click
  // brings one.
  const added = useRef<string | undefined>(undefined)
  // Without a dependency list this runs after each render, so it finds the path in whichever
  // render follows the click.
  useEffect(() => {
    const path = added.current
    if (path === undefined) return
    // Cleared before the field is shown, or later renders would pull the focus back to it.
    added.current = undefined
    // The microtask runs after the effects that are being flushed now, so rows that set themselves
    // up in effects have done so by then.
    queueMicrotask(() => guide.show({ scope, path }))
  })
  return added
}
