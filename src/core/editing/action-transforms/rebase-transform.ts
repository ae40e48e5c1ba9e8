import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { TransformCondition } from '#core/model/action-transforms/transform-condition.ts'
import {
  ActionTransformDirectOutput,
  type ActionTransformOutput,
} from '#core/model/action-transforms/transform-output.ts'
import {
  type ActionTransformParameter,
  ActionTransformParameterCollection,
} from '#core/model/action-transforms/transform-parameter.ts'
import { withItemsOf, withListChange } from '#core/values/collections/list-change.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { withRenamedParameter } from './parameter-commands.ts'

/** An edit of a transform, told by what it was made on and what came of it. */
export type TransformEdit = { readonly base: ActionTransform; readonly edited: ActionTransform }

/** What an edit was made on, what came of it, and what is there now. */
type Revisions<T> = { readonly base: T; readonly edited: T; readonly present: T }

/**
 * The present transform with what the edit changes. Two people decide apart about the members of a parameter, about each
 * field of a request or argument of a call, about each condition, and about the order.
 */
export function rebaseTransform(edit: TransformEdit, present: ActionTransform): ActionTransform {
  if (present === edit.base) return edit.edited
  const renames = renamesBetween(edit.base, present)
  const renamed = (transform: ActionTransform) => renames.reduce(withRenamedParameter, transform)
  const revisions = { base: renamed(edit.base), edited: renamed(edit.edited), present }
  const parameters = memberOf(revisions, (transform) => transform.parameters.toArray())
  const imports = memberOf(revisions, ({ importedResourceRefs }) => importedResourceRefs)
  return {
    ...present,
    name: rebaseValue(memberOf(revisions, ({ name }) => name)),
    parameters: ActionTransformParameterCollection.of(rebaseItems(parameters, PARAMETERS)),
    outputs: rebaseItems(
      memberOf(revisions, ({ outputs }) => outputs),
      OUTPUTS,
    ),
    importedResourceRefs: rebaseFields(imports, textOf),
  }
}

const textOf = DomainFingerprint.canonicalize

const memberOf = <T, Member>({ base, edited, present }: Revisions<T>, read: (revision: T) => Member) => ({
  base: read(base),
  edited: read(edited),
  present: read(present),
})

const rebaseValue = <T>({ base, edited, present }: Revisions<T>): T =>
  textOf(base) === textOf(edited) ? present : edited

/** Takes from the edit each field that it fills otherwise, with all that fills it. */
function rebaseFields<Item>(revisions: Revisions<readonly Item[]>, fieldOf: (item: Item) => string): readonly Item[] {
  const { base, edited, present } = revisions
  const [before, after] = [Map.groupBy(base, fieldOf), Map.groupBy(edited, fieldOf)]
  const changed = [...before.keys(), ...after.keys()].filter(
    (field) => textOf(before.get(field) ?? []) !== textOf(after.get(field) ?? []),
  )
  return withItemsOf(present, edited, new Set(changed), fieldOf)
}

/** How the items of a list are known again that have no ids. */
type ItemKind<Item> = {
  /** Stays when something else about the item changes. */
  readonly subjectOf: (item: Item) => string
  /** What can change in it, part by part. */
  readonly partsOf: (item: Item) => readonly unknown[]
  /** What an item must share with the one that stood in its place to be the same one with another subject. */
  readonly restOf: (item: Item) => string
  readonly rebase: (revisions: Revisions<Item>) => Item
}

const PARAMETERS: ItemKind<ActionTransformParameter> = {
  subjectOf: ({ name }) => name,
  partsOf: () => [],
  restOf: ({ name: _, ...rest }) => textOf(rest),
  rebase: ({ base, edited, present }) => ({
    name: present.name,
    description: rebaseValue({ base: base.description, edited: edited.description, present: present.description }),
    type: rebaseValue({ base: base.type, edited: edited.type, present: present.type }),
    required: rebaseValue({ base: base.required, edited: edited.required, present: present.required }),
  }),
}

const OUTPUTS: ItemKind<ActionTransformOutput> = {
  subjectOf: (output) => (output.kind === 'direct' ? (output.actionName ?? '') : textOf(output.invocation.target)),
  partsOf: (output) =>
    output.kind === 'direct'
      ? [output.resourceRef, output.conditions, ...output.parameterMappings]
      : output.invocation.arguments,
  restOf: ({ kind }) => kind,
  rebase: rebaseOutput,
}

const CONDITIONS: ItemKind<TransformCondition> = {
  subjectOf: ({ sourceParameter }) => sourceParameter,
  partsOf: ({ operator, value }) => [{ operator }, { value }],
  restOf: () => '',
  rebase: rebaseValue,
}

function rebaseOutput(revisions: Revisions<ActionTransformOutput>): ActionTransformOutput {
  const { base, edited, present } = revisions
  if (base.kind === 'direct' && edited.kind === 'direct' && present.kind === 'direct') {
    const direct = { base, edited, present }
    return ActionTransformDirectOutput.of({
      actionName: rebaseValue(memberOf(direct, ({ actionName }) => actionName)),
      resourceRef: rebaseValue(memberOf(direct, ({ resourceRef }) => resourceRef)),
      parameterMappings: rebaseFields(
        memberOf(direct, ({ parameterMappings }) => parameterMappings),
        ({ parameterName }) => BindingParameterPath.topLevelName(parameterName),
      ),
      conditions: rebaseItems(
        memberOf(direct, ({ conditions }) => conditions),
        CONDITIONS,
      ),
    })
  }
  if (base.kind === 'delegation' && edited.kind === 'delegation' && present.kind === 'delegation') {
    const calls = { base: base.invocation, edited: edited.invocation, present: present.invocation }
    return {
      kind: 'delegation',
      invocation: {
        target: rebaseValue(memberOf(calls, ({ target }) => target)),
        arguments: rebaseFields(
          memberOf(calls, (call) => call.arguments),
          ({ parameterName }) => parameterName,
        ),
      },
    }
  }
  return rebaseValue(revisions)
}

/** An item that others have taken away comes back when the edit changes it. */
function rebaseItems<Item>(revisions: Revisions<readonly Item[]>, kind: ItemKind<Item>): readonly Item[] {
  const { base, edited, present } = revisions
  const now = withTokens(present, originsOf(present, base, kind))
  const origins = originsOf(edited, base, kind)
  for (const [index, origin] of origins) {
    if (!now.has(origin) && textOf(edited[index]) !== textOf(base[origin])) origins.delete(index)
  }
  const after = withTokens(edited, origins)
  const order = withListChange([...now.keys()], { before: [...base.keys()], after: [...after.keys()] })
  return order.flatMap((token) => {
    const [found, left, held] = [typeof token === 'number' ? base[token] : undefined, after.get(token), now.get(token)]
    if (held === undefined) return left === undefined ? [] : [left]
    return [
      found === undefined || left === undefined ? held : kind.rebase({ base: found, edited: left, present: held }),
    ]
  })
}

/** Items go by their position in the base, new ones by their content: what two people have added alike is there once. */
function withTokens<Item>(
  items: readonly Item[],
  origins: ReadonlyMap<number, number>,
): ReadonlyMap<number | string, Item> {
  const tokens = new Map<number | string, Item>()
  for (const [index, item] of items.entries()) {
    let token = origins.get(index) ?? textOf(item)
    while (tokens.has(token)) token = `${token} `
    tokens.set(token, item)
  }
  return tokens
}

/** For the position of each item the one that it had before. The surest signs are tried first. */
function originsOf<Item>(
  items: readonly Item[],
  before: readonly Item[],
  kind: Pick<ItemKind<Item>, 'subjectOf' | 'partsOf' | 'restOf'>,
): Map<number, number> {
  const origins = new Map<number, number>()
  const free = new Map(before.entries())
  function take(index: number, origin: number) {
    origins.set(index, origin)
    free.delete(origin)
  }
  const same = Map.groupBy(free, ([, item]) => textOf(item))
  for (const [index, item] of items.entries()) {
    const found = same.get(textOf(item))?.shift()
    if (found !== undefined) take(index, found[0])
  }
  const changed = new Map(Array.from(items.entries()).filter(([index]) => !origins.has(index)))
  for (const { index, origin } of likelyOrigins(changed, free, kind)) {
    if (!origins.has(index) && free.has(origin)) take(index, origin)
  }
  for (const [index, item] of changed) {
    const place = index === 0 ? 0 : (origins.get(index - 1) ?? before.length) + 1
    const other = free.get(place)
    if (!origins.has(index) && other !== undefined && kind.restOf(other) === kind.restOf(item)) take(index, place)
  }
  return origins
}

/** Items with the same subject that differ in one part at most, the most alike first. In more differs a new item. */
function likelyOrigins<Item>(
  items: ReadonlyMap<number, Item>,
  before: ReadonlyMap<number, Item>,
  { subjectOf, partsOf }: Pick<ItemKind<Item>, 'subjectOf' | 'partsOf'>,
): readonly { readonly index: number; readonly origin: number }[] {
  const partTexts = (item: Item) => new Set(partsOf(item).map(textOf))
  const earlier = Map.groupBy(
    Array.from(before, ([origin, item]) => ({ origin, subject: subjectOf(item), parts: partTexts(item) })),
    ({ subject }) => subject,
  )
  return Array.from(items)
    .flatMap(([index, item]) => {
      const parts = partTexts(item)
      return (earlier.get(subjectOf(item)) ?? []).map(({ origin, parts: others }) => {
        const shared = Array.from(parts).filter((part) => others.has(part)).length
        return { index, origin, differing: Math.max(parts.size, others.size) - shared }
      })
    })
    .filter(({ differing }) => differing <= 1)
    .sort((a, b) => a.differing - b.differing)
}

function renamesBetween(base: ActionTransform, present: ActionTransform) {
  const [before, now] = [base.parameters.toArray(), present.parameters.toArray()]
  return Array.from(originsOf(now, before, PARAMETERS)).flatMap(([index, origin]) => {
    const [from, to] = [before[origin]?.name, now[index]?.name]
    return from === undefined || to === undefined || from === to ? [] : [{ from, to }]
  })
}
