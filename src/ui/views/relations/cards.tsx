import { classNames } from '#ui/kit/class-names.ts'
import type { RelationsNode } from './model/flow-graph.ts'

/** A thing, or the frame or heading over several. */
export function RelationsBoxView({ node, isSelected }: { readonly node: RelationsNode; readonly isSelected: boolean }) {
  const { data } = node
  if (data.kind === 'frame') {
    return <div className="size-full rounded-lg border border-border px-3 pt-2 font-semibold text-lg">{data.label}</div>
  }
  if (data.kind === 'section') return <div className="pt-1 text-muted text-sm">{data.label}</div>
  return (
    <div
      data-card={node.id}
      className={classNames(
        'flex size-full cursor-pointer items-start gap-1.5 rounded-sm border px-2 py-[3px] whitespace-nowrap transition-colors',
        isSelected ? 'bg-selected' : 'bg-surface',
        data.emphasis === 'highlighted' ? 'border-accent' : 'border-border hover:border-control',
        data.emphasis === 'dimmed' && 'text-muted/60',
      )}
    >
      <span>{data.label}</span>
      {data.note !== undefined && (
        <span className={classNames('text-sm leading-5', data.emphasis !== 'dimmed' && 'text-muted')}>{data.note}</span>
      )}
    </div>
  )
}
