import { classNames } from '#ui/kit/class-names.ts'
import type { GraphSize } from '#ui/views/graph/graph.ts'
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

/** What players hold is round; what gives or takes it has corners. */
const isRound = (node: FlowNode): boolean =>
  node.kind === 'placeholder' || ((node.kind === 'row' || node.kind === 'cluster') && !node.isActor)

export function EconomyNode({ node: { data }, isSelected }: { node: EconomyCard; isSelected: boolean }) {
  const { node, label, note, emphasis } = data
  return (
    <div
      title={note === '' ? label : `${label}  ${note}`}
      data-card={label}
      data-emphasis={emphasis}
      className={classNames(
        'flex size-full items-center justify-center gap-1.5 border px-3 whitespace-nowrap',
        isRound(node) ? 'rounded-full' : 'rounded-sm',
        node.kind === 'placeholder' && 'border-dashed',
        isSelected ? 'border-accent bg-selected' : 'bg-surface',
        !isSelected && (emphasis === 'highlighted' ? 'border-accent' : 'border-border'),
        emphasis === 'dimmed' && 'opacity-40',
      )}
    >
      <span className="min-w-0 truncate font-medium">{label}</span>
      {note !== '' && <span className="min-w-0 shrink-[2] truncate text-muted text-sm">{note}</span>}
    </div>
  )
}
