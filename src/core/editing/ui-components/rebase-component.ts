import { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentItem } from '#core/model/ui-components/component-item.ts'
import { withItemsOf, withListChange } from '#core/values/collections/list-change.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'

/** An edit of a component, told by what it was made on and what came of it. */
export type ComponentEdit = { readonly base: UiComponentDefinition; readonly edited: UiComponentDefinition }

/** What an edit was made on, what came of it, and what is there now. */
type Revisions<T> = { readonly base: T; readonly edited: T; readonly present: T }

/**
 * The present component with what the edit changes. Two people decide apart about each member of an item, about each
 * argument of a button and value of a text, and about the order.
 */
export function rebaseComponent(
  { base, edited }: ComponentEdit,
  present: UiComponentDefinition,
): UiComponentDefinition {
  if (present === base) return edited
  const [before, after, now] = [base.items, edited.items, present.items]
  const order = withListChange([...now.keys()], { before: [...before.keys()], after: [...after.keys()] })
  // What others have deleted comes back when the edit changes it.
  const changed = [...after.keys()].filter(
    (id) => !now.has(id) && before.has(id) && !isSame(before.get(id), after.get(id)),
  )
  const items = [...order, ...changed].flatMap((id) => {
    const revisions = { base: before.get(id), edited: after.get(id), present: now.get(id) }
    const item = revisions.present === undefined ? revisions.edited : rebaseItem(revisions, revisions.present)
    return item === undefined ? [] : [[id, item] as const]
  })
  return {
    ...present,
    target: isSame(base.target, edited.target) ? present.target : edited.target,
    items: new Map(items),
  }
}

/**
 * The present component as if the edit had not been made. All that has changed since stays, also where the edit had
 * changed the same member.
 */
export const withoutEdit = ({ base, edited }: ComponentEdit, present: UiComponentDefinition): UiComponentDefinition =>
  rebaseComponent({ base: edited, edited: present }, base)

export const isSameComponent = (a: UiComponentDefinition, b: UiComponentDefinition): boolean =>
  a === b || isSame(UiComponentDefinition.toSnapshotDto(a), UiComponentDefinition.toSnapshotDto(b))

const textOf = DomainFingerprint.canonicalize

const isSame = (a: unknown, b: unknown): boolean => a === b || textOf(a) === textOf(b)

type Members = Readonly<Record<string, unknown>>

function rebaseItem(
  { base, edited }: Pick<Revisions<UiComponentItem | undefined>, 'base' | 'edited'>,
  present: UiComponentItem,
): UiComponentItem {
  if (base === undefined || edited === undefined || base === edited) return present
  // An item of another kind has other members.
  if (base.kind !== edited.kind) return edited
  if (present.kind !== edited.kind) return present
  const revisions: Revisions<Members> = { base, edited, present }
  const members = new Set([...Object.keys(base), ...Object.keys(edited)])
  const changed = [...members].filter((member) => !isSame(revisions.base[member], revisions.edited[member]))
  // The members are those of an item of the same kind.
  return {
    ...present,
    ...Object.fromEntries(changed.map((member) => [member, rebaseMember(member, revisions)])),
  } as UiComponentItem
}

/** Lists whose entries have names. */
const ENTRY_NAMES: Readonly<Record<string, string>> = { arguments: 'parameterName', sources: 'key' }

function rebaseMember(member: string, { base, edited, present }: Revisions<Members>): unknown {
  const name = ENTRY_NAMES[member]
  if (name === undefined) return edited[member]
  const nameOf = (entry: Members) => entry[name]
  const entriesOf = (item: Members) => item[member] as readonly Members[]
  const [before, after] = [Map.groupBy(entriesOf(base), nameOf), Map.groupBy(entriesOf(edited), nameOf)]
  const changed = [...before.keys(), ...after.keys()].filter((key) => !isSame(before.get(key), after.get(key)))
  return withItemsOf(entriesOf(present), entriesOf(edited), new Set(changed), nameOf)
}
