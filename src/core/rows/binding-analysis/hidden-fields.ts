import type { Catalog } from '#core/catalog/catalog.ts'
import {
  CatalogRequirementEvaluation,
  type ConditionBinding,
  type ConditionContribution,
  type LevelEvaluation,
} from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { BINDING_CONDITION_CONTRIBUTIONS } from '#core/model/bindings/binding-kinds.ts'
import type { ValueBinding, ValueBindingKind } from '#core/model/bindings/value-binding.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'

export type HiddenFields = ReadonlySet<KvxPropertyName>

const NO_HIDDEN_FIELDS: HiddenFields = new Set()

type BoundModel = {
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
  readonly declaredBindings: Iterable<ValueBinding>
  /** Fields that other resources fill; what they hold is known when the data is built. */
  readonly zuqMounts?: readonly ZuqMountLink[]
}

type ContributorKind = ValueBindingKind | 'zuqMount'

/** What is known of the values that conditions of fields read. */
type ConditionContributors = {
  readonly bindings: readonly ConditionBinding<ContributorKind>[]
  readonly contributions: Readonly<Record<ContributorKind, ConditionContribution>>
}

const CONTRIBUTIONS: Readonly<Record<ContributorKind, ConditionContribution>> = {
  ...BINDING_CONDITION_CONTRIBUTIONS,
  zuqMount: 'computed',
}

export const conditionContributors = (
  bindings: Iterable<ValueBinding>,
  zuqMounts: readonly ZuqMountLink[] = [],
): ConditionContributors => ({
  bindings: [...bindings, ...zuqMounts.map(({ parameterName }) => ({ kind: 'zuqMount' as const, parameterName }))],
  contributions: CONTRIBUTIONS,
})

/** The conditions of the model's own fields, decided by what the bindings fix. */
export function modelConditions({ catalog, location, declaredBindings, zuqMounts }: BoundModel): LevelEvaluation {
  const { bindings, contributions } = conditionContributors(declaredBindings, zuqMounts)
  const fields = catalog.getModelFor(location)?.namedProperties ?? []
  return CatalogRequirementEvaluation.fromBindings(bindings, contributions).forProperties(fields)
}

const hiddenFields = new WeakChainCache<HiddenFields>()

/** Fields of the model that certainly don't apply, because the bindings fix a value that excludes them. */
export function staticallyHiddenModelFields(bound: BoundModel): HiddenFields {
  const { catalog, location, declaredBindings, zuqMounts = NO_MOUNTS } = bound
  const fields = catalog.getModelFor(location)?.namedProperties ?? []
  const conditional = fields.filter(({ requirement }) => requirement.kind === 'conditional')
  if (conditional.length === 0) return NO_HIDDEN_FIELDS
  const inputs = [catalog, zuqMounts, declaredBindings]
  return cachedComputeWeakChain(hiddenFields, inputs, KvxResourceLocation.toLocationKey(location), () => {
    const conditions = modelConditions(bound)
    const hidden = conditional.filter(({ requirement }) => conditions.isConditionNotMet(requirement))
    return hidden.length === 0 ? NO_HIDDEN_FIELDS : new Set(hidden.map(({ name }) => name))
  })
}

const NO_MOUNTS: readonly ZuqMountLink[] = []
