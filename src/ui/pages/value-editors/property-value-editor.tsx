/*
 * Picks an editor by the shape that classifySchemaValue finds for a type and its value: a
 * primitive editor for scalars, a notice with a reset for a value that does not match, and action,
 * JSON or record editors for the rest. A record shows a row for each visible property, and a row
 * renders PropertyValueEditor again, so nested data becomes nested components. The stored value
 * stays with the caller. A change travels up through onChange, and each record on the way copies
 * its object with the one member replaced. Local state covers no more than whether a record is
 * unfolded and a counter of clearings.
 */
import { useState } from 'react'
import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { acceptsNull, enabledDefaultOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ActionLiteralEditor, ActionLiteralListEditor } from './action-literal-editor.tsx'
import { JsonEditor } from './json-editor.tsx'
import { PrimitiveValueEditor } from './primitive-value-editor.tsx'
import { formatEnumSummary, formatSchemaTypeLabel } from './schema-type-label.ts'
import { classifySchemaValue } from './schema-value.ts'
import type { ValueEditorProps } from './value-editor.ts'
import { ClearValueButton, ExpandToggle, NullableToggle, TypeMismatchBlock } from './value-marks.tsx'

/** The editor for a fixed value of a catalog field, whatever its type. */
export function PropertyValueEditor(props: ValueEditorProps) {
  const { type, value, onChange, disabled, clearable, testId } = props
  const shape = classifySchemaValue(type, value)
  /** A text that is no value goes with the value that is taken away. */
  const [clearings, setClearings] = useState(0)
  // The kind 'scalar' follows from the type alone: a record stored where a text belongs arrives
  // here too, and is left to the primitive editor.
  if (shape.kind === 'scalar') return <PrimitiveValueEditor {...props} />
  if (shape.kind === 'mismatch') {
    // A clearable field goes back to no value at all. Any other gets the empty value of its type,
    // such as [] for a list.
    const reset = () => onChange(clearable ? null : shape.emptyValue)
    return <TypeMismatchBlock type={type} value={value} disabled={disabled} onReset={reset} testId={testId} />
  }
  return (
    <div className="flex min-w-0 flex-1 items-start gap-1">
      <CompoundEditor key={clearings} {...props} shape={shape} />
      {clearable && shape.isSet && (
        <ClearValueButton
          disabled={disabled}
          onClear={() => {
            // The counter is the key of CompoundEditor, so raising it mounts a new editor. Null
            // classifies as the same kind as the value before it, so without a new key React would
            // keep the old instance with its local state. A record also returns to its default
            // folding.
            setClearings(clearings + 1)
            onChange(null)
          }}
          testId={testId}
        />
      )}
    </div>
  )
}

/**
 * Derived from the return type, so a kind added to the classification turns up here unless it is
 * excluded by name.
 */
type CompoundShape = Exclude<ReturnType<typeof classifySchemaValue>, { readonly kind: 'scalar' | 'mismatch' }>

/**
 * The value from the shape is set after the spread and wins over the stored one. The editors below
 * thus get {} or [] where nothing is stored, and an action object where only a name is.
 */
function CompoundEditor({ shape, ...props }: ValueEditorProps & { readonly shape: CompoundShape }) {
  switch (shape.kind) {
    case 'action':
      return <ActionLiteralEditor {...props} category={shape.category} value={shape.value} />
    case 'actionList':
      return <ActionLiteralListEditor {...props} category={shape.category} value={shape.value} />
    case 'array':
      return <JsonEditor {...props} kind="list" rows={3} value={shape.value} />
    case 'innerModel':
      return <InnerModelEditor {...props} type={shape.type} value={shape.value} />
  }
}

/**
 * The value is an object here, never null or undefined, so members can be looked up without a
 * further check.
 */
type InnerModelEditorProps = Omit<ValueEditorProps<InnerModelSchemaType>, 'value'> & { readonly value: StaticObject }

function InnerModelEditor(props: InnerModelEditorProps) {
  const { type, value, onChange, disabled, commitOn, defaultExpanded = false } = props
  const t = useTranslate()
  // Read at mounting only; a later change of defaultExpanded does not fold or unfold the record.
  const [isExpanded, setExpanded] = useState(defaultExpanded)
  // Gets the whole record, so a change to one member can show or hide the rows of others. Members
  // without a row keep their values, because onChange spreads the full object.
  const visible = CatalogRequirementEvaluation.fromObject(value).visibleProperties(type.properties)
  // With five properties of which three are shown, this gives "3/5".
  const counts = `${visible.length}/${type.properties.length}`
  return (
    <div className="min-w-0 flex-1 rounded-md border border-border">
      <ExpandToggle isExpanded={isExpanded} onToggle={() => setExpanded(!isExpanded)}>
        <span className="min-w-0 truncate">{type.modelName}</span>
        <span className="shrink-0 text-muted">{`(${counts} ${t('common:label.properties')})`}</span>
      </ExpandToggle>
      {isExpanded && (
        <div className="flex flex-col gap-3 border-border border-t p-2">
          {visible.map((property) => (
            <InnerModelPropertyRow
              key={property.name}
              property={property}
              value={Object.hasOwn(value, property.name) ? value[property.name] : undefined}
              onChange={(member) => onChange({ ...value, [property.name]: member })}
              disabled={disabled}
              commitOn={commitOn}
            />
          ))}
        </div>
      )}
    </div>
  )
}

type InnerModelPropertyRowProps = Pick<ValueEditorProps, 'value' | 'onChange' | 'disabled' | 'commitOn'> & {
  readonly property: CatalogSchemaSlot
}

function InnerModelPropertyRow({ property, value, onChange, disabled, commitOn }: InnerModelPropertyRowProps) {
  const { name, type } = property
  const isOptional = acceptsNull(property)
  // Null and undefined count as absent only where null is accepted. A required property without a
  // value still shows its editor, and its star.
  const isAbsent = isOptional && (value === undefined || value === null)
  // Switching off writes null under the name of the property instead of removing the member.
  // Switching on writes the default for an enabled value, or null if there is none.
  const toggle = (isPresent: boolean): StaticValue => (isPresent ? (enabledDefaultOf(property) ?? null) : null)
  return (
    <div data-testid={`property-row-${name}`} className="flex min-w-0 flex-col gap-1">
      <div className="flex min-h-5 flex-wrap items-center gap-x-2">
        <span className="min-w-0 break-words">
          {name}
          {!isOptional && <span className="text-destructive"> *</span>}
        </span>
        <span className="min-w-0 flex-1 truncate text-muted text-sm">
          {type.kind === 'enum' ? formatEnumSummary(type.values) : formatSchemaTypeLabel(type)}
        </span>
        {isOptional && (
          <NullableToggle
            label={name}
            isPresent={!isAbsent}
            disabled={disabled}
            onToggle={(isPresent) => onChange(toggle(isPresent))}
            testId={`optional-toggle-${name}`}
          />
        )}
      </div>
      {!isAbsent && (
        <PropertyValueEditor
          type={type}
          value={value}
          onChange={onChange}
          disabled={disabled}
          commitOn={commitOn}
          defaultExpanded={!isOptional}
          parameterName={name}
          testId={`value-editor-${name}`}
        />
      )}
    </div>
  )
}
