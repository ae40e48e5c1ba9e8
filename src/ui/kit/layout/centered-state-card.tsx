/*
 * Draws a title in a dashed box that `CenteredState` centres, with an optional description and row
 * of actions below it.
 */
import type { ReactNode } from 'react'
import { CenteredState } from './centered-state.tsx'

type CenteredStateCardProps = { title: string; description?: ReactNode; actions?: ReactNode; testId?: string }

/**
 * The title also names the section for screen readers. Only undefined leaves a part out: null
 * still draws its empty wrapper.
 */
export function CenteredStateCard({ title, description, actions, testId }: CenteredStateCardProps) {
  return (
    <CenteredState ariaLabel={title} testId={testId}>
      <div className="flex max-w-md flex-col items-center gap-2 rounded-lg border border-control/50 border-dashed px-8 py-6">
        <h2 className="font-semibold text-lg">{title}</h2>
        {description !== undefined && <p className="text-muted">{description}</p>}
        {actions !== undefined && <div className="mt-2 flex flex-wrap justify-center gap-2">{actions}</div>}
      </div>
    </CenteredState>
  )
}
