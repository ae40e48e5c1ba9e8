import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { TreeRow } from './tree-row.tsx'

type TreeNoteProps = { text: string; level?: number; isError?: boolean; testId?: string }

/** Said in the place of lines. */
export function TreeNote({ text, level = 0, isError = false, testId }: TreeNoteProps) {
  return (
    <TreeRow
      level={level}
      testId={testId}
      // It may take several lines.
      className={isError ? 'h-auto! min-h-7' : undefined}
      content={
        isError ? (
          <DiagnosticText severity="error" announce={false} className="min-w-0">
            {text}
          </DiagnosticText>
        ) : (
          <span title={text} className="truncate text-muted">
            {text}
          </span>
        )
      }
    />
  )
}
