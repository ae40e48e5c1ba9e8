/*
 * Draws the fields that need a single choice of property, and the objects that group such fields.
 * Each row reads what is stored in `question.resource` and writes by giving `edit` a function from
 * the shown resource to the next one, so a choice applies to the resource that `edit` passes in,
 * not to the one of this render. Values and lists are kept in `declaredBindings`, keys in
 * `projectionBindings`. An object stores nothing itself and only passes `editing` down to its
 * members.
 */
import { useState } from 'react'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { withFieldBinding, withFieldProjections } from '#core/editing/resources/user-data/replace-bindings.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding, type ValueBinding } from '#core/model/bindings/value-binding.ts'
import { comparableScalarType } from '#core/rows/binding-analysis/catalog-field-type.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { isWithinField, useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { TargetRow } from '#ui/pages/user-data-resource/target-row.tsx'
import { useBindingText } from '#ui/pages/user-data-resource/use-binding-text.ts'

/**
 * `Kind` narrows `field`, so that a component can read what only its kind has, such as `members`
 * of an object.
 */
export type PlayerFieldProps<Kind extends PlayerField['kind']> = {
  editing: PlayerEditing
  field: PlayerField<Kind>
  level?: number
}

/** A value that goes into a property as it is. */
export function ValueField({ editing, field: { slot, path, targets }, level }: PlayerFieldProps<'value' | 'list'>) {
  const { isEditable, question, rows, edit, optionsOf } = editing
  const bindingText = useBindingText(editing.question)
  const binding: ValueBinding | undefined = question.resource.declaredBindings.getPreferredByParameterName(path)
  // Only a binding to a domain property yields a property id. Any other kind is still shown by its
  // text, but with `key` undefined.
  const key = binding?.kind === 'domainProperty' ? BindingSource.getPropertyId(binding.source) : undefined
  return (
    <TargetRow
      slot={slot}
      path={path}
      level={level}
      isEditable={isEditable}
      target={binding && { key, text: bindingText(binding) }}
      options={optionsOf(targets)}
      neededType={comparableScalarType(slot.type)}
      onChoose={(id) => {
        // Without rows there is no mount path to build the source from, so the choice is dropped.
        if (rows === undefined) return
        const source = BindingSource.direct(rows.mountPath, PropertyId.trusted(id))
        edit((shown) => withFieldBinding(shown, path, DomainPropertyBinding.of(path, source)))
      }}
      onRemove={() => edit((shown) => withFieldBinding(shown, path, undefined))}
    />
  )
}

/** A key that is written back into the row. How the record is found by it stands among the keys. */
export function KeyProjectionField({ editing, field: { slot, path, targets } }: PlayerFieldProps<'key'>) {
  const { isEditable, question, rows, edit, propertyText, optionsOf } = editing
  // Identifies the projection by kind and slot name. The same object is spread into the new
  // projection below, so the one that is replaced and the one that is stored cannot differ in
  // these two members.
  const field = { kind: 'keyProjection', parameterName: slot.name } as const
  const key = question.resource.projectionBindings
    .ofKind('keyProjection')
    .find(({ parameterName }) => parameterName === slot.name)?.targetPropertyId
  return (
    <TargetRow
      slot={slot}
      path={path}
      isEditable={isEditable}
      target={key && { key, text: propertyText(key) }}
      options={optionsOf(targets)}
      onChoose={(id) => {
        // A key projection is written only into rows with a local mount path; for others, or
        // without rows, choosing changes nothing.
        const targetMountPath = rows?.mountPath
        if (targetMountPath?.kind !== 'local') return
        const targetPropertyId = PropertyId.trusted(id)
        edit((shown) => withFieldProjections(shown, field, [{ ...field, targetMountPath, targetPropertyId }]))
      }}
      onRemove={() => edit((shown) => withFieldProjections(shown, field, []))}
    />
  )
}

/** An object inside the record; each of its values goes its own way. */
export function ObjectField({ editing, field: { slot, path, members }, level = 0 }: PlayerFieldProps<'object'>) {
  const text = fieldText(slot, languageOf(useLanguage()))
  const [isOpen, setIsOpen] = useState(true)
  // Tells which fields the closed group hides and how to bring them back. The object's own row
  // stays drawn when closed, so its own path is left out: for an object at `a`, the field `a.b`
  // counts as hidden and `a` does not.
  useHiddenFields(!isOpen, {
    holds: (hidden) => hidden.path !== path && isWithinField(hidden, { path }),
    open: () => setIsOpen(true),
  })
  return (
    <>
      <FieldRow field={{ path }} {...text} level={level} group={{ isOpen, onToggle: setIsOpen }} />
      {isOpen &&
        members.map((member) => {
          // Members sit one level deeper than their object, so those of an object at 0 are at 1
          // and those of an object inside it at 2. Kinds other than object and value draw nothing.
          const props = { editing, level: level + 1 }
          if (member.kind === 'object') return <ObjectField key={member.path} {...props} field={member} />
          return member.kind === 'value' ? <ValueField key={member.path} {...props} field={member} /> : null
        })}
    </>
  )
}
