import type { ReactNode } from 'react'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import type { PaneFinding } from './pane-findings.ts'

type PaneFieldProps = {
  readonly label: string
  /** The technical name, where the label is another one. */
  readonly name?: string | undefined
  readonly isRequired?: boolean
  /** Explains the field below its label. */
  readonly description?: string | undefined
  /** Stands at the right of the label. */
  readonly mark?: ReactNode
  readonly children: ReactNode
  readonly testId?: string
}

/** A value with its name above it: beside the grid there is no room for both in a row. */
export function PaneField(props: PaneFieldProps) {
  const { label, name, isRequired = false, description, mark, children, testId } = props
  return (
    <div data-testid={testId} className="flex min-w-0 flex-col gap-1">
      <div className="flex min-w-0 items-baseline gap-2">
        <span className="min-w-0 break-words">
          {label}
          {isRequired && <span className="text-destructive"> *</span>}
        </span>
        {name !== undefined && name !== label && <span className="min-w-0 truncate text-muted text-sm">{name}</span>}
        {mark !== undefined && <span className="ml-auto shrink-0">{mark}</span>}
      </div>
      {description && <p className="whitespace-pre-line text-muted text-sm">{description}</p>}
      {children}
    </div>
  )
}

/** Each thing once, however many checks have found it. */
export const PaneFindings = ({ findings }: { readonly findings: readonly PaneFinding[] }) =>
  Array.from(new Map(findings.map(({ text, severity }) => [text, severity])), ([text, severity]) => (
    <DiagnosticText key={text} severity={severity} announce={false}>
      {text}
    </DiagnosticText>
  ))
