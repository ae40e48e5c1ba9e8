import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { Amount } from '#core/validation/action-targets/amounts.ts'
import { type EffectTarget, EffectTargets } from '#core/validation/action-targets/effect-targets.ts'
import { classifyInvocation } from '#core/validation/action-targets/effects.ts'
import { keyText, LeftOutRows, ResourceEntries } from '#core/validation/action-targets/entries.ts'
import { keysOfSentRow } from '#core/validation/action-targets/sent-rows.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import {
  type Flow,
  type FlowNode,
  type FlowProblem,
  type ProblemCause,
  type RowNode,
  storedRowOf,
} from './flow-graph.ts'
import { ProblemLog } from './flow-problems.ts'
import type { CollectedRows, FlowRow } from './flow-rows.ts'

type DrawnFlows = {
  readonly nodes: ReadonlyMap<string, FlowNode>
  readonly flows: readonly Flow[]
  readonly problems: readonly FlowProblem[]
}

/** So many rows are drawn before others may work. */
const ROWS_PER_STEP = 100

/** Gives each row its card, and each action a flow from or to the card of what it moves. */
export function* drawFlowRows(
  { rows, leftOut, problems }: CollectedRows,
  catalog: Catalog,
): Generator<unknown, DrawnFlows> {
  const cards = yield* cardsOfRows(rows)
  const nodes = new Map<string, FlowNode>()
  const entries = new ResourceEntries(catalog)
  for (const [index, row] of rows.entries()) {
    if (index % ROWS_PER_STEP === 0) yield
    const card = cards.get(row.scope)
    if (card === undefined) continue
    nodes.set(card.id, card)
    entries.add(row.scope.location, { nodeId: card.id, keyOf: keysOfSentRow(row) })
  }

  const targets = new EffectTargets(entries, new LeftOutRows(leftOut), catalog)
  const flows = new Map<string, Flow>()
  const found = new ProblemLog()
  for (const [index, row] of rows.entries()) {
    if (index % ROWS_PER_STEP === 0) yield
    const card = cards.get(row.scope)
    if (card === undefined) continue
    if (isFilledByTime(row.scope.location)) {
      nodes.set(REALTIME.id, REALTIME)
      const id = JSON.stringify([REALTIME.id, card.id])
      flows.set(id, { id, kind: 'gives', category: 'acquire', actorId: REALTIME.id, heldId: card.id })
    }
    for (const invocation of row.invocations) {
      const classified = classifyInvocation(invocation, catalog)
      // What it lacks was told with the rows.
      if (classified.kind === 'incomplete') continue
      if (classified.kind === 'unresolved') {
        found.add(card, classified.cause, card)
        continue
      }
      const { actionName, target: model, category, moves, effects } = classified
      for (const [place, { keyOf, amount, lacksItems }] of effects.entries()) {
        if (lacksItems) found.add(card, { kind: 'itemsMissing' }, card)
        const target = targets.find(model, keyOf)
        if (target.kind === 'leftOut') nodes.set(target.row.id, target.row)
        else if (target.kind === 'targetUndecided' || target.kind === 'targetAmbiguous') {
          found.add(card, causeOf(target, nodes), card)
        }
        const heldId = heldIdOf(target, nodes)
        const kind = !moves || category === 'verify' ? 'affects' : category === 'acquire' ? 'gives' : 'takes'
        const field = fieldOf(invocation)
        // The same row may stand below several others; what it does there as well is drawn once.
        const id = JSON.stringify([card.id, heldId, row.scope.resourceRef, invocation.path, place, actionName, amount])
        flows.set(id, {
          id,
          kind,
          category,
          actorId: card.id,
          heldId,
          action: { name: actionName, location: row.scope.location, field },
          ...(amount === undefined ? {} : { amount: amountIn(row, invocation, amount) }),
        })
      }
    }
  }
  return { nodes, flows: [...flows.values()], problems: [...problems, ...found.problems()] }
}

/** The field of the row in which the action stands; the first step of its place. */
const fieldOf = ({ path }: DeclaredAction): string => String(path[0] ?? '')

const REALTIME = { kind: 'realtime', id: 'realtime' } as const

/** Players get it by waiting. */
const isFilledByTime = ({ service, modelName }: KvxResourceLocation): boolean =>
  service === 'stamina' && modelName === 'StaminaModel'

type Target = EffectTarget<RowNode>
type Unclear = Extract<Target, { readonly kind: 'targetUndecided' | 'targetAmbiguous' }>
type Unfound = Exclude<Target, { readonly kind: 'found' | 'leftOut' }>

function heldIdOf(target: Target, nodes: Map<string, FlowNode>): string {
  if (target.kind === 'found') return target.nodeId
  return target.kind === 'leftOut' ? target.row.id : placeholderOf(target, nodes).id
}

function causeOf(target: Unclear, nodes: ReadonlyMap<string, FlowNode>): ProblemCause {
  if (target.kind !== 'targetAmbiguous') return target
  const { kind, location, nodeIds, count: candidateCount } = target
  const candidates = nodeIds.flatMap((id) => {
    const node = nodes.get(id)
    if (node?.kind !== 'row') return []
    const { packageId, resourceId, name, row } = node
    return [{ packageId, resourceId, name, ...(row === undefined ? {} : { row }) }]
  })
  return { kind, location, candidates, candidateCount }
}

function placeholderOf({ kind, location }: Unfound, nodes: Map<string, FlowNode>): FlowNode {
  const isAmbiguous = kind === 'targetAmbiguous'
  const id = JSON.stringify(['placeholder', location.service, location.modelName, isAmbiguous])
  return entryOf(nodes, id, () => ({ kind: 'placeholder', id, location, isAmbiguous }))
}

const MULTIPLYING_ACTION = /:MultiplyAcquireActions/

/** The price of an exchange that grows begins with its base value. What another action multiplies is at least so much. */
function amountIn({ scope, json, invocations }: FlowRow, { path, isEmbedded }: DeclaredAction, value: string): Amount {
  if (scope.location.modelName === 'IncrementalRateModel' && path[0] === 'consumeAction') {
    return { value: keyText(json?.baseValue) ?? value, isLeast: true }
  }
  const isMultiplied =
    isEmbedded &&
    invocations.some(
      ({ actionName, path: outer }) =>
        actionName !== undefined &&
        MULTIPLYING_ACTION.test(actionName) &&
        outer.length < path.length &&
        ValuePath.isWithin(path, outer),
    )
  return { value, isLeast: isMultiplied }
}

/**
 * A row that fills several resources, each below the other, is one thing to the people who write it: all of them get the
 * card of the outermost. Rows that do something get one card also when they stand below several others.
 */
function* cardsOfRows(rows: readonly FlowRow[]): Generator<unknown, ReadonlyMap<CapturedResourceScope, RowNode>> {
  const rowsByScope = new Map(rows.map((row) => [row.scope, row]))
  const outermost = new Map<FlowRow, FlowRow>()
  const actors = new Set<string>()
  for (const [index, row] of rows.entries()) {
    if (index % ROWS_PER_STEP === 0) yield
    const shown = shownFor(row, rowsByScope)
    outermost.set(row, shown)
    if (row.invocations.length > 0) actors.add(actorKey(shown))
  }
  const nodes = new Map<string, RowNode>()
  const cards = new Map<CapturedResourceScope, RowNode>()
  for (const [row, shown] of outermost) {
    if (cards.size % ROWS_PER_STEP === 0) yield
    const key = actorKey(shown)
    const isActor = actors.has(key)
    const id = isActor ? key : JSON.stringify([key, ...shown.ancestors.map(ownKeys)])
    cards.set(
      row.scope,
      entryOf(nodes, id, () => nodeOf(id, shown, isActor)),
    )
  }
  return cards
}

/** What has neither a row nor a name of its own, such as the rewards of a single quest, is part of what holds it. */
function shownFor(row: FlowRow, rowsByScope: ReadonlyMap<CapturedResourceScope, FlowRow>): FlowRow {
  const { scope, ancestors } = row
  const source = sourceKey(scope)
  if (source !== '') {
    const holder = ancestors.find((ancestor) => sourceKey(ancestor) === source)
    return (holder && rowsByScope.get(holder)) ?? row
  }
  // The first one is the namespace.
  const parent = scope.keys.size === 0 && ancestors.length > 1 ? ancestors.at(-1) : undefined
  const holder = parent && rowsByScope.get(parent)
  return holder === undefined ? row : shownFor(holder, rowsByScope)
}

const sourceKeys = new WeakMap<CapturedResourceScope, string>()

/** Names the stored row; empty for what no row fills. */
function sourceKey(scope: CapturedResourceScope): string {
  const place = storedRowOf(scope)
  if (place === undefined) return ''
  return entryOf(sourceKeys, scope, () => `${place.authorPackageId}/${MountedRow.identityKey(place.identity)}`)
}

const ownKeys = ({ keys }: CapturedResourceScope) => [...keys.values()]

const actorKey = ({ scope }: FlowRow): string => JSON.stringify([scope.resourceRef, sourceKey(scope) || ownKeys(scope)])

function nodeOf(id: string, { packageId, scope }: FlowRow, isActor: boolean): RowNode {
  const { resourceId, location, keys, origin } = scope
  const row = storedRowOf(scope)
  const name = origin.kind === 'mounted' ? origin.instanceId : (keyText([...keys.values()].at(-1)) ?? '')
  return { kind: 'row', id, packageId, resourceId, location, name, isActor, ...(row === undefined ? {} : { row }) }
}
