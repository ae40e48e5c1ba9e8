import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import { FormControl, FormDescription, FormField, FormItem, FormLabel, FormMessage } from './form-field.tsx'
import { Input } from './input.tsx'

type FormTextFieldProps<Name extends string> = {
  form: DialogForm<Readonly<Record<Name, string>>>
  name: Name
  label: string
  hint?: string | undefined
  /** What an empty field stands for. */
  placeholder?: string
  /** In place of only storing what was typed. */
  onType?: (text: string) => void
  /** Gets what is pasted, and what stands here when the field is left; true when it has stored that itself. */
  onWholeText?: (text: string) => boolean
  testId?: string
}

/** Label, input, hint and error of one text. */
export function FormTextField<Name extends string>({
  form,
  name,
  label,
  hint,
  placeholder,
  onType = (text) => form.setValue(name, text),
  onWholeText,
  testId,
}: FormTextFieldProps<Name>) {
  return (
    <FormField form={form} name={name}>
      <FormItem>
        <FormLabel>{label}</FormLabel>
        <FormControl>
          <Input
            value={form.values[name]}
            onChange={(event) => onType(event.target.value)}
            onPaste={(event) => onWholeText?.(event.clipboardData.getData('text')) && event.preventDefault()}
            onBlur={() => onWholeText?.(form.values[name])}
            readOnly={form.submitting}
            placeholder={placeholder}
            autoComplete="off"
            spellCheck={false}
            testId={testId}
          />
        </FormControl>
        {hint !== undefined && <FormDescription>{hint}</FormDescription>}
        <FormMessage />
      </FormItem>
    </FormField>
  )
}
