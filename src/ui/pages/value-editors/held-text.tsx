import { type ReactNode, useId } from 'react'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'

type Described = { readonly 'aria-invalid': true | undefined; readonly 'aria-describedby': string | undefined }

type HeldTextProps = {
  /** Why what stands in the field is no value. */
  readonly refusal: string | undefined
  readonly invalid?: boolean | undefined
  readonly children: (described: Described) => ReactNode
}

/** A field with the reason below it for which its text is refused. */
export function HeldText({ refusal, invalid = false, children }: HeldTextProps) {
  const id = useId()
  const isRefused = refusal !== undefined
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-1">
      {children({ 'aria-invalid': invalid || isRefused || undefined, 'aria-describedby': isRefused ? id : undefined })}
      {isRefused && (
        <DiagnosticText severity="error" id={id}>
          {refusal}
        </DiagnosticText>
      )}
    </div>
  )
}
