/*
 * Works out what one declared action call touches: its target model and a list of effects, each
 * able to read its keys, to say where in the request a key stands and, where it can be told, to
 * give an amount. classifyInvocation first turns away unknown actions, unusable requests and those
 * that lack a key at the top level. The known part of the request then goes to actionEffects,
 * where the amount tables decide how it is split. Keys are read lazily, by closures over that
 * request.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import { ActionRequestAssessment } from '#core/transforms/requests/action-request-assessment.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { amountText, CHANGED_ITEMS, MOVING_ACTIONS, sumOfParts } from './amounts.ts'
import { type KeyReader, keyText } from './entries.ts'
import { keysInResourceName, type NamedKeys, type TargetModel, targetModelOf } from './named-targets.ts'

/** One thing that an action moves, checks or changes. */
export type ActionEffect = {
  readonly keyOf: KeyReader
  /** Where the request has a key. */
  readonly pathOf: (keyName: string) => ValuePath
  readonly amount?: string | undefined
  /** The action takes a list of things, which is empty. */
  readonly lacksItems?: true
}

type ClassifiedInvocation =
  /** Nobody has said what it moves. */
  | { readonly kind: 'incomplete' }
  | { readonly kind: 'unresolved'; readonly cause: { readonly kind: 'actionUnknown' | 'requestInvalid' } }
  | {
      readonly kind: 'resolved'
      readonly actionName: UnverifiedKvxActionName
      readonly target: TargetModel
      readonly category: ActionCategory
      readonly moves: boolean
      readonly effects: readonly ActionEffect[]
    }

export function classifyInvocation(invocation: DeclaredAction, catalog: Catalog): ClassifiedInvocation {
  const { actionName, request: body, runtimePaths } = invocation
  const entry = actionName ? catalog.getTransactionActionEntry(actionName) : undefined
  if (actionName === undefined || entry === undefined) return { kind: 'unresolved', cause: { kind: 'actionUnknown' } }
  const assessment = ActionRequestAssessment.assess({ actionName, body, catalog, runtimePaths })
  if (assessment.kind === 'unusable') return { kind: 'unresolved', cause: { kind: 'requestInvalid' } }
  const target = targetModelOf(entry)
  const { orderedExternalNames: keyNames = [] } = catalog.getModelFor(target)?.keyChain ?? {}
  // Other required fields may be missing without any effect here; only paths that end in a key
  // name of the target count.
  const missingKeys = assessment.issues.flatMap(({ kind, path }) =>
    kind === 'requiredFieldMissing' && keyNames.some((keyName) => keyName === path.at(-1)) ? [path] : [],
  )
  // Effects share the keys at the top, so one missing there leaves the whole call open. A deeper
  // path such as [list, 0, key] costs only that item, which actionEffects drops.
  if (missingKeys.some(({ length }) => length === 1)) return { kind: 'incomplete' }
  const request = ActionRequestAssessment.projectKnown(assessment)
  return {
    kind: 'resolved',
    actionName,
    target,
    category: entry.action.category,
    moves: Object.hasOwn(MOVING_ACTIONS, actionName),
    effects: actionEffects(actionName, {
      request,
      missingKeys,
      unknownPaths: [...assessment.invalidPaths, ...runtimePaths],
      named: keysInResourceName(entry, request, catalog),
    }),
  }
}

/**
 * Paths in missingKeys have more than one step here, since classifyInvocation has returned already
 * for the shorter ones.
 */
type ReadRequest = {
  readonly request: StaticObject
  readonly missingKeys: readonly ValuePath[]
  /** What stands there fits no field, or is filled in by the game. */
  readonly unknownPaths: readonly ValuePath[]
  /** Keys beside those of the request. */
  readonly named: NamedKeys | undefined
}

function actionEffects(
  actionName: string,
  { request, missingKeys, unknownPaths, named }: ReadRequest,
): readonly ActionEffect[] {
  // Hides whatever stands at or below an unknown path: if a list is unknown, so is the count of
  // its first item.
  const known = <Value extends StaticValue>(path: ValuePath, value: Value | undefined): Value | undefined =>
    unknownPaths.length > 0 && ValuePath.isWithinAny(path, unknownPaths) ? undefined : value
  // The request's own field wins; a key taken from a resource name only fills the gap.
  const keyOf: KeyReader = (name) => keyText(known([name], request[name])) ?? named?.keys.get(name)
  const pathOf = (name: string): ValuePath => [
    request[name] === undefined && named?.keys.has(name) ? named.field : name,
  ]
  const source = MOVING_ACTIONS[actionName] ?? CHANGED_ITEMS[actionName]
  // There is no default, so a new kind of source does not compile until it has a case here.
  switch (source?.kind) {
    case undefined:
      return [{ keyOf, pathOf }]
    case 'parameter':
      return [{ keyOf, pathOf, amount: amountText(known([source.name], request[source.name])) }]
    case 'one':
      return [{ keyOf, pathOf, amount: '1' }]
    case 'parts':
      return [{ keyOf, pathOf, amount: known([source.list], sumOfParts(request, source.list)) }]
    case 'items':
    case 'keys': {
      const items = known([source.list], request[source.list])
      // A list that is absent or known only to the game still gives one effect, so that the keys
      // beside it can be looked up.
      if (!isStaticList(items)) return [{ keyOf, pathOf }]
      if (items.length === 0) return [{ keyOf, pathOf, lacksItems: true }]
      return items.flatMap((item, index): readonly ActionEffect[] => {
        const path = [source.list, index]
        if (source.kind === 'keys') {
          const key = keyText(known(path, item))
          const ofKey: ActionEffect = {
            keyOf: (name) => (name === source.key ? key : keyOf(name)),
            pathOf: (name) => (name === source.key ? path : [name]),
            amount: '1',
          }
          return [ofKey]
        }
        // Nobody has said which thing it is.
        if (missingKeys.some((missing) => missing.length === 3 && ValuePath.isWithin(missing, path))) return []
        // Asks for the full path of the field, so a runtime value in one field leaves the rest of
        // the item readable.
        const ofItem = (name: string) => (isStaticObject(item) ? known([...path, name], item[name]) : undefined)
        // Fields of the item go before those of the request. With itemName "sword" in
        // consumeCounts[0] and inventoryName "bag" at the top, keyOf reads both, and pathOf gives
        // [consumeCounts, 0, itemName] and [inventoryName].
        const ofThing: ActionEffect = {
          keyOf: (name) => keyText(ofItem(name)) ?? keyOf(name),
          pathOf: (name) => (ofItem(name) === undefined ? [name] : [...path, name]),
          amount: amountText(ofItem('count')),
        }
        return [ofThing]
      })
    }
  }
}
