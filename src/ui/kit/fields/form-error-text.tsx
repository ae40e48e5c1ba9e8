import type { FormError } from '#ui/kit/dialogs/use-dialog-form.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'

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
