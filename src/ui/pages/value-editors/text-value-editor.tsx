/*
 * Edits a value as text, in a text area for plain strings and in a one-line input for other
 * primitives and secrets. valueText turns the value into text, and readText turns typed text back
 * into a value or a refusal. useValueField joins the two: it keeps a text that cannot be read and
 * decides by `commitOn` when a readable one reaches onChange. Objects and lists appear as JSON in
 * a disabled field.
 */
import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { parsePrimitiveText } from '#core/values/types/primitive-text.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { Input } from '#ui/kit/fields/input.tsx'
import { TextArea } from '#ui/kit/fields/text-area.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { HeldText } from './held-text.tsx'
import { primitiveRefusalText } from './primitive-refusals.ts'
import { useValueField } from './use-value-field.ts'
import type { ValueEditorProps } from './value-editor.ts'
import { ClearValueButton } from './value-marks.tsx'

/** A value that is typed. One that no field can show can only be taken away. */
export function TextValueEditor(props: ValueEditorProps) {
  const { id, label, type, value, onChange, disabled, placeholder, invalid, clearable } = props
  const { commitOn = 'change', parameterName, testId } = props
  const name = label ?? parameterName
  // A type that is not primitive is read as a string, so its text is taken as it was typed.
  const primitiveType = type.kind === 'primitive' ? type.primitiveType : 'string'
  const { refusal, fieldProps } = useValueField({
    name: name ?? '',
    value,
    textOf: valueText,
    read: (text) => readText(text, primitiveType),
    onChange,
    commitOn,
  })
  // `typeof null` is 'object' as well, so null needs its own test to stay editable.
  const isShowable = typeof value !== 'object' || value === null
  const field = {
    ...fieldProps,
    id,
    // A label that points to the field names it.
    'aria-label': id === undefined ? name : label,
    placeholder,
    disabled: disabled || !isShowable,
    ...(testId !== undefined && { testId }),
  }
  // A secret string gets the one-line input too, because a textarea has no password type to mask
  // it.
  const isSecret = parameterName !== undefined && CREDENTIAL_FIELDS.has(parameterName)
  return (
    <div className="flex min-w-0 flex-1 items-start gap-1">
      <HeldText refusal={refusal} invalid={invalid}>
        {(described) =>
          primitiveType === 'string' && !isSecret ? (
            <TextArea {...field} {...described} onEnter={fieldProps.onBlur} className="min-h-7 py-0.75!" />
          ) : (
            <Input
              {...field}
              {...described}
              type={isSecret ? 'password' : 'text'}
              autoComplete="off"
              inputMode={inputModeOf(primitiveType)}
              className="h-7!"
            />
          )
        }
      </HeldText>
      {clearable && !isShowable && (
        <ClearValueButton disabled={disabled} onClear={() => onChange(null)} testId={testId} />
      )}
    </div>
  )
}

const valueText = (value: StaticValue | undefined): string => {
  if (value === undefined || value === null) return ''
  // Strings appear without quotes; 5 reads "5" and { a: 1 } reads {"a":1}.
  return typeof value === 'string' ? value : JSON.stringify(value)
}

function readText(text: string, type: PrimitiveType): Result<StaticValue, LateText> {
  // Tested before parsing, so emptying a number field takes the value away instead of being
  // refused. Strings follow the same rule: an empty text becomes null.
  if (text === '') return Result.success(null)
  if (type === 'string') return Result.success(text)
  // The error becomes a function of `t` rather than a finished text, so it is worded where it is
  // shown.
  return Result.mapError(parsePrimitiveText(text, type), (kind) => (t) => primitiveRefusalText(kind, type, t))
}

function inputModeOf(type: PrimitiveType): 'numeric' | 'decimal' | undefined {
  if (!PrimitiveType.isNumeric(type)) return undefined
  // Whole numbers ask for a keypad of digits, other numbers for one with a decimal separator. This
  // only hints at a keyboard; readText still checks the text.
  return type === 'int32' || type === 'int64' ? 'numeric' : 'decimal'
}
