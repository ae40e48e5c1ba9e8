import type { ChangedRow, ChangeSetItem, StackChangeSet } from '#core/contract/deploy-channels.ts'
import { isMasterData } from '#core/deploy/template/resource-identities.ts'

/** One line of a comparison: a resource, or a row inside the master data of one. */
export type StackChange = {
  readonly operation: ChangeSetItem['operation']
  readonly item: ChangeSetItem
  readonly row?: ChangedRow
}

export const StackChange = {
  /** Where it is known which rows change, these stand in place of their resource. */
  listOf: (items: readonly ChangeSetItem[]): readonly StackChange[] =>
    items.flatMap((item): readonly StackChange[] => {
      const { operation, rows = [] } = item
      return rows.length === 0 ? [{ operation, item }] : rows.map((row) => ({ operation: row.operation, item, row }))
    }),

  /** It may delete rows, and nobody can tell which. */
  hidesRows: ({ operation, item }: StackChange): boolean =>
    operation === 'update' && item.rows === undefined && isMasterData(item),

  /** What the user has to see before it is sent. */
  isLoss: (change: StackChange): boolean => change.operation === 'delete' || StackChange.hidesRows(change),

  /** A row that got another ID looks like one that was deleted beside a new one. */
  mayBeRenamed(changes: readonly StackChange[]): boolean {
    const lists = changes.flatMap((change) => (change.operation === 'create' ? (listOfRow(change) ?? []) : []))
    const added = new Set(lists)
    return changes.some((change) => change.operation === 'delete' && added.has(listOfRow(change) ?? ''))
  },

  keyOf: ({ operation, item, row }: StackChange): string => `${operation} ${item.resourceName} ${row?.place ?? ''}`,
}

/** Names the list in which a row stands. */
const listOfRow = ({ item, row }: StackChange): string | undefined =>
  row && `${item.resourceName} ${row.place.slice(0, row.place.length - (row.path.at(-1)?.length ?? 0))}`

/** What becomes of a stack that gets a template. */
export type StackEffect = 'created' | 'updated' | 'unchanged'

export const stackEffectOf = ({ isNewStack, items }: StackChangeSet): StackEffect =>
  isNewStack ? 'created' : items.length === 0 ? 'unchanged' : 'updated'
