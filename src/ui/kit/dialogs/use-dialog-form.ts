import { type RefObject, useEffect, useState } from 'react'
import type { ZodType } from 'zod'
import type { DisplayError } from '#core/values/errors/display-error.ts'

export type FormValues = Readonly<Record<string, unknown>>

/** A line of the schema, which is shown as it stands, or a refusal, which is worded when it is shown. */
export type FormError =
  { readonly kind: 'text'; readonly text: string } | { readonly kind: 'refusal'; readonly error: DisplayError }

type FormErrors = {
  /** Of the form as a whole. */
  readonly root?: FormError
  readonly fields: ReadonlyMap<PropertyKey, FormError>
}

export type DialogForm<Values extends FormValues> = {
  readonly values: Values
  /** Whether a field differs from its default value. */
  readonly isDirty: boolean
  readonly submitting: boolean
  readonly errors: FormErrors
  setValue<Name extends keyof Values>(name: Name, value: Values[Name]): void
}

const REFUSED = Symbol('refused')

/** What `refuse` and `stay` give back, for `onSubmit` to return. */
type Refused = typeof REFUSED

type SubmitContext<Values extends FormValues> = {
  readonly form: DialogForm<Values>
  /** Shows the error under the form or, with a name, at that field. */
  refuse(error: DisplayError, fieldName?: keyof Values): Refused
  /** Leaves the form as it is, when the user has turned back on the way. */
  stay(): Refused
  /** Aborts when the dialog is closed meanwhile, which only one with `canCancelSubmit` allows. */
  readonly signal: AbortSignal
}

export type DialogFormOptions<Values extends FormValues, Output, Value> = {
  /** Its messages are shown as they stand, so build it with the translator. */
  schema: ZodType<Output, Values>
  defaultValues: Values
  /** Submit only after a change. */
  requireDirty?: boolean
  submitDisabled?: (form: DialogForm<Values>) => boolean
  /** Returns a value for success, or what `refuse` or `stay` gives. */
  onSubmit: (values: Output, context: SubmitContext<Values>) => Value | Refused | Promise<Value | Refused>
}

type DialogFormFrame<Value> = {
  readonly element: RefObject<HTMLFormElement | null>
  /** There while a submit runs. */
  readonly running: RefObject<AbortController | null>
  readonly onSubmitted: (value: Value) => void
}

const NO_ERRORS: FormErrors = { fields: new Map() }

export function useDialogForm<Values extends FormValues, Output, Value>(
  { schema, defaultValues, requireDirty = false, submitDisabled, onSubmit }: DialogFormOptions<Values, Output, Value>,
  { element, running, onSubmitted }: DialogFormFrame<Value>,
) {
  const [defaults] = useState(defaultValues)
  const [values, setValues] = useState(defaultValues)
  const [errors, setErrors] = useState<FormErrors>(NO_ERRORS)
  const [submitting, setSubmitting] = useState(false)

  const form: DialogForm<Values> = {
    values,
    isDirty: Object.keys(values).some((name) => !Object.is(values[name], defaults[name])),
    submitting,
    errors,
    setValue(name, value) {
      setValues((current) => ({ ...current, [name]: value }))
      setErrors((current) => withoutField(current, name))
    },
  }
  const disabled = (requireDirty && !form.isDirty) || (submitDisabled?.(form) ?? false)

  // Only a refused submit moves the focus, never a change that the user makes after it.
  const [refusals, setRefusals] = useState(0)
  useEffect(() => {
    if (refusals > 0) element.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [refusals, element])

  function showErrors(next: FormErrors) {
    setErrors(next)
    setRefusals((count) => count + 1)
  }

  async function submit() {
    if (running.current !== null || disabled) return
    const parsed = schema.safeParse(values)
    if (!parsed.success) {
      showErrors(schemaErrors(parsed.error.issues))
      return
    }
    let refused = false
    const submit = new AbortController()
    running.current = submit
    setSubmitting(true)
    setErrors(NO_ERRORS)
    try {
      const outcome = await onSubmit(parsed.data, {
        form,
        refuse(error, fieldName) {
          refused = true
          const shown: FormError = { kind: 'refusal', error }
          showErrors(
            fieldName === undefined ? { ...NO_ERRORS, root: shown } : { fields: new Map([[fieldName, shown]]) },
          )
          return REFUSED
        },
        stay: () => REFUSED,
        signal: submit.signal,
      })
      if (refused || outcome === REFUSED || submit.signal.aborted) return
      onSubmitted(outcome)
    } finally {
      if (running.current === submit) running.current = null
      setSubmitting(false)
    }
  }

  return { form, disabled, submit }
}

/** The first message of each field; what concerns no field stands at the form. */
function schemaErrors(
  issues: readonly { readonly path: readonly PropertyKey[]; readonly message: string }[],
): FormErrors {
  const fields = new Map<PropertyKey, FormError>()
  let root: FormError | undefined
  for (const { path, message } of issues) {
    const [name] = path
    const error: FormError = { kind: 'text', text: message }
    if (name === undefined) root ??= error
    else if (!fields.has(name)) fields.set(name, error)
  }
  return { root, fields }
}

function withoutField(errors: FormErrors, name: PropertyKey): FormErrors {
  if (!errors.fields.has(name)) return errors
  const fields = new Map(errors.fields)
  fields.delete(name)
  return { ...errors, fields }
}
