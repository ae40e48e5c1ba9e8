import type { AriaRole, ReactNode } from 'react'

type CenteredStateProps = { ariaLabel?: string; role?: AriaRole; children: ReactNode; testId?: string }

/** What stands in place of a page's content: centred in the space that is there. */
export function CenteredState({ ariaLabel, role, children, testId }: CenteredStateProps) {
  return (
    <section
      role={role}
      aria-label={ariaLabel}
      data-testid={testId}
      className="flex size-full flex-col items-center justify-center-safe gap-3 overflow-auto p-6 text-center"
    >
      {children}
    </section>
  )
}
