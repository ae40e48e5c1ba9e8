/** The second step: what binders of different types have to do with each other's rows. */
import type { BinderData, BinderDraft, BinderEntry } from '#codegen/binders/context/binder-data.ts'
import { binderTargetKey } from '#codegen/binders/context/binder-target.ts'
import type { Planning } from '#codegen/binders/context/planning.ts'
import type { SettledBinders } from '#codegen/binders/context/settled-binders.ts'
import { draftPackageBinders } from '#codegen/binders/plan/draft-package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isNeverAvailable, parentScopeUnavailableCause } from './owner-support.ts'
import { parentRowScopes } from './parent-scopes.ts'
import { suppressParentWrites } from './suppression.ts'

const settledOfPlanning = new WeakMap<Planning, SettledBinders>()

/** Drafts the packages that nobody has asked for yet. */
export const planParentWrites = (planning: Planning): SettledBinders =>
  cachedCompute(settledOfPlanning, planning, () => {
    const drafted = new Map(
      planning.index.entries.map(({ pkg }) => [pkg.id, draftPackageBinders(planning, pkg.id)] as const),
    )
    const draftedBinders = { planning, entriesByTarget: entriesOf(drafted.values()) }
    const draftsByPackage = new Map(
      Array.from(drafted, ([packageId, drafts]) => {
        const settled = drafts.map((draft) =>
          withData(draft, (entry) =>
            suppressParentWrites(entry.data, (plan) => isNeverAvailable(draftedBinders, entry, plan)),
          ),
        )
        return [packageId, settled.some((draft, index) => draft !== drafts[index]) ? settled : drafts]
      }),
    )
    const binders = { planning, draftsByPackage, entriesByTarget: entriesOf(draftsByPackage.values()) }
    return { ...binders, unavailableScopes: unavailableParentScopes(binders) }
  })

/** Binders that are generated, by their targets. */
const entriesOf = (drafts: Iterable<readonly BinderDraft[]>): SettledBinders['entriesByTarget'] =>
  new Map(
    Array.from(drafts)
      .flat()
      .flatMap(({ type, result }) =>
        result.kind === 'ok' ? [[binderTargetKey(type.target), { type, data: result.data }] as const] : [],
      ),
  )

function withData(draft: BinderDraft, change: (entry: BinderEntry) => BinderData): BinderDraft {
  const { type, result } = draft
  if (result.kind !== 'ok') return draft
  const data = change({ type, data: result.data })
  return data === result.data ? draft : { ...draft, result: { kind: 'ok', data } }
}

const unavailableParentScopes = (
  binders: Omit<SettledBinders, 'unavailableScopes'>,
): SettledBinders['unavailableScopes'] =>
  new Map(
    Array.from(binders.entriesByTarget).flatMap(([key, entry]) => {
      const cause = parentRowScopes(entry.data)
        .map((scope) => parentScopeUnavailableCause(binders, entry, scope))
        .find((one) => one !== undefined)
      return cause === undefined ? [] : [[key, cause] as const]
    }),
  )
