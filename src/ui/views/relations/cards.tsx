/*
 * Draws one box of the relations picture as a package frame, a section heading or a card, by the
 * kind in its data. `part` says which layer is wanted: the border alone, the title alone or, for a
 * card, both in one element.
 */
import { classNames } from '#ui/kit/class-names.ts'
import type { GraphCardProps } from '#ui/views/graph/graph-cards.tsx'
import type { RelationsNode } from './model/flow-graph.ts'
import { isTooLong } from './relations-layout.ts'

/** A thing, or the frame or heading over several. */
export function RelationsBoxView({ node, isSelected, part }: GraphCardProps<RelationsNode>) {
  const { data } = node
  // Some languages are drawn a little wider than they are measured: only what is far too long ends in dots.
  const cut = isTooLong(data) ? 'truncate' : undefined
  // The full label becomes a tooltip where the text is cut, and stays undefined otherwise.
  const title = cut && data.label
  if (data.kind === 'frame') {
    return part === 'frame' ? (
      <div className="size-full rounded-lg border border-border" />
    ) : (
      <div title={title} className={classNames('px-3 pt-2 font-semibold text-lg', cut)}>
        {data.label}
      </div>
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
  // Drawn in two parts, a card has its border here and its label in the title part, which brings a
  // background of its own.
  if (part === 'frame') return <div className={frame} />
  // The margin of 1px and the width of at most 100% less 2px keep the background of a lone title
  // within the border.
  return (
    <div
      title={title}
      data-card={node.id}
      className={classNames(
        'flex cursor-pointer items-start gap-1.5 px-2 py-[3px] whitespace-nowrap',
        part === 'whole' ? frame : 'm-px w-fit max-w-[calc(100%-2px)] rounded-sm',
        part === 'whole' && data.emphasis !== 'highlighted' && 'hover:border-control',
        part === 'title' && (isSelected ? 'bg-selected' : 'bg-surface'),
        isDimmed && 'text-muted',
      )}
    >
      <span className={cut}>{data.label}</span>
      {data.note !== undefined && <span className="text-muted text-sm leading-5">{data.note}</span>}
    </div>
  )
}
