import { classNames } from '#ui/kit/class-names.ts'
import type { GraphCardProps } from '#ui/views/graph/graph-cards.tsx'
import type { RelationsNode } from './model/flow-graph.ts'

/** A thing, or the frame or heading over several. */
export function RelationsBoxView({ node, isSelected, part }: GraphCardProps<RelationsNode>) {
  const { data } = node
  if (data.kind === 'frame') {
    return part === 'frame' ? (
      <div className="size-full rounded-lg border border-border" />
    ) : (
      <div className="px-3 pt-2 font-semibold text-lg">{data.label}</div>
    )
  }
  if (data.kind === 'section') {
    return part === 'frame' ? null : <div className="pt-1 text-muted text-sm">{data.label}</div>
  }
  const isDimmed = data.emphasis === 'dimmed'
  const frame = classNames(
    'size-full rounded-sm border transition-colors',
    isSelected ? 'bg-selected' : 'bg-surface',
    data.emphasis === 'highlighted' ? 'border-accent' : isDimmed ? 'border-border/50' : 'border-border',
  )
  if (part === 'frame') return <div className={frame} />
  return (
    <div
      data-card={node.id}
      className={classNames(
        'flex cursor-pointer items-start gap-1.5 px-2 py-[3px] whitespace-nowrap',
        part === 'whole' ? frame : 'm-px w-fit rounded-sm',
        part === 'whole' && data.emphasis !== 'highlighted' && 'hover:border-control',
        part === 'title' && (isSelected ? 'bg-selected' : 'bg-surface'),
        isDimmed && 'text-muted',
      )}
    >
      <span>{data.label}</span>
      {data.note !== undefined && <span className="text-muted text-sm leading-5">{data.note}</span>}
    </div>
  )
}
