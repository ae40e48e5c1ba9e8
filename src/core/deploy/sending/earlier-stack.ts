import type { ChangeSetItem } from '#core/contract/deploy-channels.ts'

type HeldStack = {
  readonly stackName: string
  /** How much of the template it has. */
  readonly resourceCount: number
}

const created = (items: readonly ChangeSetItem[]): readonly ChangeSetItem[] =>
  items.filter(({ operation }) => operation === 'create')

/** Nothing that a template of so many resources declares is in its stack yet. */
export const addsAll = (items: readonly ChangeSetItem[], resourceCount: number): boolean =>
  created(items).length === resourceCount

/**
 * The stack that has most of what a template would make anew in another one: a package that was renamed goes on there,
 * and its players keep their data.
 */
export function earlierStackOf(items: readonly ChangeSetItem[], resourceCount: number): HeldStack | undefined {
  if (!addsAll(items, resourceCount)) return undefined
  const holders = created(items).flatMap(({ heldBy }) => heldBy ?? [])
  const [most] = [...Map.groupBy(holders, (stackName) => stackName)].sort(([, a], [, b]) => b.length - a.length)
  return most && { stackName: most[0], resourceCount: most[1].length }
}
