/*
 * Reworks the parameter bindings of one built resource so that its zuq keys are filled in and then
 * joined into the strings that are sent. One pass lets mounted fields take the place of what was
 * bound, a second adds keys taken from the parents of the resource without removing a binding, and
 * a third hands the key bindings over to be assembled. The passes share no state: bindings come in
 * as an argument and go out in the result. What could not be resolved or assembled becomes a
 * warning that names the resource and its model, and the build goes on.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import {
  type AutoResolvableZuqKey,
  autoResolvableZuqKeysFor,
  ZuqKeyPath,
} from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type { ResourceKeyWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import { planZuqParentKeyInjection } from '#core/model/bound-resources/parent-keys.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { collectResolvedZuqFieldMountEntries } from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import { assembleZuqKeyBindings } from '#core/rows/binding-analysis/zuq-keys/zuq-key-assembly.ts'
import { createPackageMountedResourceAccessor } from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { type EvaluatedStep, mapMasterDataBindingValues, mapModelBindings } from './entry-steps.ts'

/** Fields that are mounted on a resource name it, whatever is bound to their keys. */
export function injectResourceZuqFieldMounts(
  resource: MasterDataResource,
  expandedBindings: ExpandedBindings,
  scope: BuildScope,
): ExpandedBindings {
  const { zuqMounts } = resource.resourceLinks
  if (zuqMounts.length === 0) return expandedBindings
  // The key paths are turned into binding parameter paths here, because the bindings below are
  // compared by that form of the name.
  const mounted = collectResolvedZuqFieldMountEntries(zuqMounts, createPackageMountedResourceAccessor(scope)).map(
    ({ keyPath, value }) => ({ parameterName: ZuqKeyPath.toBindingParameterPath(keyPath), value }),
  )
  if (mounted.length === 0) return expandedBindings
  // A bound value under a mounted name is dropped before the mounted one is appended. Without this
  // the parameter would stand in the list twice, with two values.
  const names = new Set(mounted.map(({ parameterName }) => parameterName))
  return mapModelBindings(expandedBindings, (bindings) => [
    ...bindings.filter(({ parameterName }) => !names.has(parameterName)),
    ...mounted,
  ])
}

/** Gives the keys that a field shares with the parents of its own resource. */
export function injectResourceZuqParentKeys(
  resource: MasterDataResource,
  expandedBindings: ExpandedBindings,
  { pkg, catalog }: BuildScope,
): EvaluatedStep {
  const plan = planZuqParentKeyInjection({ resource, pkg: pkg.structure, catalog })
  if (plan === undefined) return { expandedBindings, warnings: [] }
  // Keyed by path, so a key that stays unresolved in several entries gives one warning and not one
  // for each entry.
  const unresolved = new Map<ZuqKeyPath, AutoResolvableZuqKey>()
  // Only the model has these fields: in the request of an action they would be foreign.
  const injected = mapModelBindings(expandedBindings, (bindings) => {
    // The plan is told which names this list already binds, so its answer can differ from one
    // entry to the next.
    const ofEntry = plan.forEntry(new Set(bindings.map(({ parameterName }) => parameterName)))
    for (const [parameterName, key] of ofEntry.unresolved) unresolved.set(parameterName, key)
    if (ofEntry.injected.length === 0) return bindings
    const added = ofEntry.injected.map(({ parameterName, value }) => ({
      parameterName: ZuqKeyPath.toBindingParameterPath(parameterName),
      value,
    }))
    return [...bindings, ...added]
  })
  // The warnings are read after the mapping, since its callback is what fills the map.
  return {
    expandedBindings: injected,
    warnings: Array.from(unresolved.values(), ({ propertyName, keyName }) => ({
      kind: 'zuqKeyParentKeyResolutionSkipped',
      ...siteOf(resource),
      propertyName,
      keyName,
    })),
  }
}

/** Puts the keys of each field together to the resource name that the backend takes. */
export function assembleResourceZuqStrings(
  resource: MasterDataResource,
  expandedBindings: ExpandedBindings,
  catalog: Catalog,
): EvaluatedStep {
  const model = modelOf(resource, catalog)
  const parentKeyPaths = new Set(autoResolvableZuqKeysFor(model).keys())
  // Keyed by the canonical text of the issue: two entries with an equal issue share one warning,
  // while issues that differ in a field are both kept.
  const warnings = new Map<string, ResourceKeyWarning>()
  const assembled = mapMasterDataBindingValues(expandedBindings, (bindings) => {
    const { bindings: sent, issues } = assembleZuqKeyBindings(bindings, parentKeyPaths, model)
    for (const issue of issues) {
      warnings.set(DomainFingerprint.canonicalize(issue), { kind: 'zuqAssemblySkipped', ...siteOf(resource), ...issue })
    }
    return sent
  })
  return { expandedBindings: assembled, warnings: [...warnings.values()] }
}

/**
 * A built resource must have a model in the catalog, so a missing one is a broken invariant and
 * not a warning.
 */
const modelOf = ({ id, location }: MasterDataResource, catalog: Catalog): ModelCatalog =>
  catalog.getModelFor(location) ??
  invariantViolation(`Invariant violation: '${id}' is built, but the catalog has no model ${location.modelName}`)

const siteOf = ({ id: resourceId, location: { modelName } }: MasterDataResource) => ({ resourceId, modelName })
