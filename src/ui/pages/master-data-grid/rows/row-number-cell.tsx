import type { ReactNode } from 'react'
import type { GridMark } from '#ui/kit/grid/grid-column.ts'
import { StatusDot } from '#ui/kit/status/status-dot.tsx'
import type { MasterRow } from './display-order.ts'

/** One dot for all findings of the row; the tip has their words. */
export function drawRowNumber({ findings }: MasterRow, index: number): ReactNode {
  const tiers = findings.map(({ tier }) => tier)
  const status = tiers.includes('error') ? 'error' : tiers.includes('warning') ? 'warning' : undefined
  if (status === undefined) return index + 1
  return (
    <span className="flex items-center justify-between">
      <StatusDot status={status} />
      {index + 1}
    </span>
  )
}

const MARKS: Readonly<Record<MasterRow['row']['origin'], readonly GridMark[] | undefined>> = {
  local: undefined,
  ancestor: ['cell-muted'],
  overlaid: ['cell-muted'],
  suppressed: ['cell-muted'],
  conflict: ['cell-disputed'],
}

/** Whose the row is. */
export const rowMarks = ({ row: { origin } }: MasterRow): readonly GridMark[] | undefined => MARKS[origin]
