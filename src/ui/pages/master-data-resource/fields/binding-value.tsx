/*
 * Picks the editor for a field by the kind of its binding and passes what is entered to onChange
 * as a complete binding. It keeps no state of its own, so an entry is seen only once the caller
 * hands the new binding back. Resource keys and lists of properties are merely shown here.
 */
import { useContext } from 'react'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding, type RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { FormulaField } from '#ui/pages/resource/formula-field.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { BindingEditingContext } from './binding-editing.ts'
import { NameValue } from './name-value.tsx'
import { PlaceholderValue } from './placeholder-value.tsx'
import { propertyOptions } from './property-options.ts'
import { ResourceKeyText } from './resource-key-text.tsx'

type BindingValueProps = {
  field: FilledField
  /** As the catalog calls the field: values of some are secret. */
  name: string
  /** Absent while a property is still to be chosen. */
  binding: RuntimeValueBinding | undefined
  /**
   * While this is true the list of properties stands open, whatever fills the field now.
   */
  isChoosing: boolean
  onChange: (binding: RuntimeValueBinding) => void
  /** The list of properties has closed. */
  onChosen: () => void
}

/**
 * Lists count as containers too; null is excluded by itself because its typeof is 'object' as
 * well.
 */
const isStaticContainer = (value: StaticValue): boolean => typeof value === 'object' && value !== null

/** The editor for what the source of a field needs. */
export function BindingValue({ field, name, binding, isChoosing, onChange, onChosen }: BindingValueProps) {
  const t = useTranslate()
  const { label, isInvalid } = useContext(FieldRowContext)
  const { rows, parametersFor, namedModelOf } = useContext(BindingEditingContext)
  const { project } = usePackagePage()
  const { path, type } = field
  // Choosing wins over the present kind: a field with the static text 'shop' shows the list of
  // properties, and the text stays in the binding until a property is chosen. Without a binding
  // the field is edited as a static value.
  const kind = isChoosing ? 'domainProperty' : (binding?.kind ?? 'static')
  switch (kind) {
    case 'domainProperty': {
      // During a choice the binding may still be of another kind, and then nothing is selected in
      // the list.
      const source = binding?.kind === 'domainProperty' ? binding.source : undefined
      return (
        <PropertyField
          value={source && BindingSource.identityKey(source)}
          valueLabel={source && rows.labelOf(source)}
          optionsOf={() => propertyOptions(field, rows, { project, t })}
          onChoose={(key) => {
            // The list hands back only a key, so the property is looked up again among the current
            // choices; a key that is not among them changes nothing.
            const chosen = rows.choicesFor(field).find(({ identityKey }) => identityKey === key)
            if (chosen !== undefined) onChange(DomainPropertyBinding.of(path, chosen.source))
          }}
          defaultOpen={isChoosing}
          onClose={onChosen}
        />
      )
    }
    case 'expression':
      // TypeScript does not narrow binding by kind, which is a value of its own, so the kind is
      // checked once more.
      return binding?.kind === 'expression' ? (
        <FormulaField
          formula={binding}
          onChange={(formula) => onChange({ ...binding, ...formula })}
          parametersOf={() => parametersFor(path)}
        />
      ) : null
    case 'placeholder':
      return (
        <PlaceholderValue
          value={binding?.kind === 'placeholder' ? binding.value : ''}
          onChange={(value) => onChange({ kind: 'placeholder', parameterName: path, value })}
        />
      )
    case 'resourceKey':
      return <ResourceKeyText path={path} />
    case 'domainProperties':
      return (
        <span className="px-2 py-0.75">
          {binding?.kind === 'domainProperties' && binding.sources.map(rows.labelOf).join(', ')}
        </span>
      )
    case 'static':
    case 'skip': {
      const location = namedModelOf(field)
      // A plain value or none is edited as a name: 3 shows as '3', null and skip as an empty text.
      // An object or a list goes to the general editor, because String would flatten it, an object
      // to '[object Object]'.
      if (location !== undefined && (binding?.kind !== 'static' || !isStaticContainer(binding.value))) {
        return (
          <NameValue
            location={location}
            value={binding?.kind === 'static' && binding.value !== null ? String(binding.value) : ''}
            onChange={(value) => onChange(staticValueBinding(path, value))}
          />
        )
      }
      return (
        <PropertyValueEditor
          label={label}
          type={type}
          value={binding?.kind === 'static' ? binding.value : null}
          onChange={(value) => onChange(staticValueBinding(path, value))}
          invalid={isInvalid}
          parameterName={name}
        />
      )
    }
  }
}
