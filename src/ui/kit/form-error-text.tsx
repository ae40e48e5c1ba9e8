import { DiagnosticText } from './diagnostic-text.tsx'
import { ErrorDetailList } from './error-detail-list.tsx'
import { useWordError } from './error-wording-context.tsx'
import type { FormError } from './use-dialog-form.ts'

/** One error of a form, in words. */
export function FormErrorText({ error, id, testId }: { error: FormError; id?: string; testId?: string }) {
  const wordError = useWordError()
  const { description, items } = error.kind === 'text' ? { description: error.text, items: [] } : wordError(error.error)
  return (
    <DiagnosticText severity="error" id={id} testId={testId}>
      {description}
      {items.length > 0 && <ErrorDetailList details={items} />}
    </DiagnosticText>
  )
}
