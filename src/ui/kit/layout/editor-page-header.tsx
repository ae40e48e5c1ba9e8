/*
 * Lays its children out in one row with a line below, spread to both ends.
 */
import type { ReactNode } from 'react'

export function EditorPageHeader({ children, testId }: { children: ReactNode; testId?: string }) {
  return (
    <div
      data-testid={testId}
      className="flex min-h-11 items-center justify-between gap-3 border-border border-b px-4 py-1.5"
    >
      {children}
    </div>
  )
}
