import { classNames } from '#ui/kit/class-names.ts'
import type { GraphSize } from '#ui/views/graph/graph.ts'
import type { GraphCardProps } from '#ui/views/graph/graph-cards.tsx'
import { textWidth } from '#ui/views/graph/text-width.ts'
import type { EconomyCard } from './economy-graph.ts'
import type { FlowNode } from './model/flow-graph.ts'

const CARD_HEIGHT = 28
const WIDEST_CARD = 280
/** Space at both sides and the frame, with a little more: some languages are drawn wider than they are measured. */
const AROUND_WORDS = 30
const GAP = 6

export function measureEconomyNode({ data: { label, note } }: EconomyCard): GraphSize {
  const noteWidth = note === '' ? 0 : GAP + textWidth(note, '12px')
  return { width: Math.min(WIDEST_CARD, textWidth(label, '500 13px') + noteWidth + AROUND_WORDS), height: CARD_HEIGHT }
}

/** The game does not have it as the project stands. */
const isAbsent = (node: FlowNode): boolean =>
  node.kind === 'placeholder' || (node.kind === 'row' && node.isLeftOut === true)

/** What players hold is round; what gives or takes it has corners. */
const isRound = (node: FlowNode): boolean =>
  node.kind === 'placeholder' || ((node.kind === 'row' || node.kind === 'cluster') && !node.isActor)

export function EconomyNode({ node: { data }, isSelected }: GraphCardProps<EconomyCard>) {
  const { node, label, note, emphasis } = data
  const isDimmed = emphasis === 'dimmed'
  return (
    <div
      title={note === '' ? label : `${label}  ${note}`}
      data-card={label}
      className={classNames(
        'flex size-full cursor-pointer items-center justify-center gap-1.5 border px-3 whitespace-nowrap transition-colors hover:border-control',
        isRound(node) ? 'rounded-full' : 'rounded-sm',
        isAbsent(node) && 'border-dashed',
        isSelected ? 'bg-selected' : 'bg-surface',
        emphasis === 'highlighted' ? 'border-accent' : isDimmed ? 'border-border/50' : 'border-border',
        isDimmed && 'text-muted',
      )}
    >
      <span className={classNames('min-w-0 truncate', !isDimmed && 'font-medium')}>{label}</span>
      {note !== '' && <span className="min-w-0 shrink-[2] truncate text-muted text-sm">{note}</span>}
    </div>
  )
}
