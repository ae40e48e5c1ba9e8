import type { DrawnRowKey, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import { RowKey } from '#core/rows/identity/row-key.ts'

type DisplayedRows = {
  /** Rows that came with a place, in the order in which they came. */
  readonly pending: readonly PlacedRow[]
  /** Under which each row is drawn that exists now, in any order. */
  readonly drawnKeys: ReadonlyMap<RowKey, DrawnRowKey>
}

/** The order of the rows on the screen after some have come or gone. What has no place, or lost its anchor, comes last. */
export function applyGridRowOrder(
  currentOrder: readonly DrawnRowKey[],
  { pending, drawnKeys }: DisplayedRows,
): readonly DrawnRowKey[] {
  const present = new Set(drawnKeys.values())
  const placed = new Set(pending.flatMap(({ target }) => drawnKeys.get(RowKey.encode(target)) ?? []))
  const first: DrawnRowKey[] = []
  const behind = new Map<DrawnRowKey, DrawnRowKey[]>()
  const last: DrawnRowKey[] = []
  for (const { target, position } of pending) {
    const key = drawnKeys.get(RowKey.encode(target))
    if (key === undefined) continue
    const anchor = position?.kind === 'after' ? drawnKeys.get(RowKey.encode(position.anchor)) : undefined
    if (position?.kind === 'head') first.unshift(key)
    else if (anchor === undefined) last.push(key)
    else behind.set(anchor, [key, ...(behind.get(anchor) ?? [])])
  }
  const order: DrawnRowKey[] = []
  const seen = new Set<DrawnRowKey>()
  const waiting = [...first, ...currentOrder.filter((key) => !placed.has(key)), ...last, ...present].reverse()
  for (let key = waiting.pop(); key !== undefined; key = waiting.pop()) {
    if (seen.has(key)) continue
    seen.add(key)
    if (present.has(key)) order.push(key)
    waiting.push(...(behind.get(key) ?? []).toReversed())
  }
  return order
}
