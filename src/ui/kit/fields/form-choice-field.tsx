import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import { FormControl, FormField, FormItem, FormLabel, FormMessage } from './form-field.tsx'
import type { SearchableOption } from './option-filter.ts'
import { SearchableSelect } from './searchable-select.tsx'

type FormChoiceFieldProps<Name extends string> = {
  form: DialogForm<Readonly<Record<Name, string>>>
  name: Name
  label: string
  options: readonly SearchableOption[]
  placeholder: string
  searchPlaceholder: string
  emptyText: string
  /** Takes a choice that leads elsewhere, and says so. */
  onLeave?: (value: string) => boolean
  testId?: string
}

/** The only question of a dialog: its list opens at once, and a choice leads on to the button. */
export function FormChoiceField<Name extends string>({
  form,
  name,
  label,
  onLeave,
  ...select
}: FormChoiceFieldProps<Name>) {
  return (
    <FormField form={form} name={name}>
      <FormItem>
        <FormLabel>{label}</FormLabel>
        <FormControl>
          <SearchableSelect
            {...select}
            value={form.values[name] || undefined}
            onValueChange={(value) => {
              if (onLeave?.(value)) return
              form.setValue(name, value)
              // The closed list has given the focus back to its button.
              document.activeElement?.closest('form')?.querySelector<HTMLElement>('[type=submit]')?.focus()
            }}
            disabled={form.submitting}
            defaultOpen
          />
        </FormControl>
        <FormMessage />
      </FormItem>
    </FormField>
  )
}
