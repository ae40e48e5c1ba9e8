import { Slot } from 'radix-ui'
import { createContext, type ReactElement, type ReactNode, useContext, useId, useLayoutEffect, useState } from 'react'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DialogForm, FormError, FormValues } from '#ui/kit/dialogs/use-dialog-form.ts'
import { describedBy, type FieldPart } from './field-parts.ts'
import { FormErrorText } from './form-error-text.tsx'

type Field = { readonly error: FormError | undefined }
type Item = {
  readonly controlId: string
  readonly describedBy: string | undefined
  /** Gives back the removal of exactly this registration. */
  register(part: FieldPart): () => void
}

const FieldContext = createContext<Field | null>(null)
const ItemContext = createContext<Item | null>(null)

function useFormField() {
  const field = useContext(FieldContext) ?? invariantViolation('useFormField should be used within <FormField>')
  const item = useContext(ItemContext) ?? invariantViolation('useFormField should be used within <FormItem>')
  return { ...field, ...item }
}

type FormFieldProps<Values extends FormValues> = {
  form: DialogForm<Values>
  name: keyof Values
  children: ReactNode
}

export function FormField<Values extends FormValues>({ form, name, children }: FormFieldProps<Values>) {
  return <FieldContext value={{ error: form.errors.fields.get(name) }}>{children}</FieldContext>
}

/** Holds the label, the control, its description and its message, and ties them together. */
export function FormItem({ children }: { children: ReactNode }) {
  const id = useId()
  const [parts, setParts] = useState<readonly FieldPart[]>([])
  // Kept for the life of the item, so that a registration runs once and not with every change of another part.
  const [register] = useState(() => (part: FieldPart) => {
    setParts((current) => [...current, part])
    return () => setParts((current) => current.filter((other) => other !== part))
  })
  return (
    <ItemContext value={{ controlId: `${id}-form-item`, describedBy: describedBy(parts), register }}>
      <div className="flex flex-col gap-1">{children}</div>
    </ItemContext>
  )
}

export function FormLabel({ children }: { children: ReactNode }) {
  const { controlId } = useFormField()
  return (
    <label htmlFor={controlId} className="font-medium">
      {children}
    </label>
  )
}

/** Gives its one child the id, the description and the invalid mark of the field. */
export function FormControl({ children }: { children: ReactElement }) {
  const field = useFormField()
  return (
    <Slot.Root id={field.controlId} aria-describedby={field.describedBy} aria-invalid={field.error !== undefined}>
      {children}
    </Slot.Root>
  )
}

export function FormDescription({ children }: { children: ReactNode }) {
  return (
    <p id={useRegisteredPart('description')} className="text-muted text-sm">
      {children}
    </p>
  )
}

/** Shows the error of the field, and nothing while there is none. */
export function FormMessage() {
  const { error } = useFormField()
  return error === undefined ? null : <ShownMessage error={error} />
}

function ShownMessage({ error }: { error: FormError }) {
  return <FormErrorText error={error} id={useRegisteredPart('message')} />
}

function useRegisteredPart(kind: FieldPart['kind']): string {
  const id = useId()
  const { register } = useFormField()
  useLayoutEffect(() => register({ kind, id }), [register, kind, id])
  return id
}
