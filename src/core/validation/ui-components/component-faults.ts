import { requirePackage } from '#core/model/project/project-package.ts'
import { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentItem } from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { Result } from '#core/values/result.ts'
import { UiComponentContexts } from './component-context.ts'
import { itemPlaceOf, type UiComponentFault } from './component-fault.ts'
import { analyzeUiComponentItem, type UiItemWiring } from './item-analysis.ts'
import { isLossOf, type UiItemIssue } from './item-issue.ts'
import type { UiOwnerFailure } from './item-owner.ts'

const contextsOfPackages = new WeakChainCache<UiComponentContexts>()

/** What the components of a package can read; the same object as long as no type, resource or component changes. */
export const uiComponentContextsOf = ({ bound: { pkg, project }, catalog }: CheckedPackage): UiComponentContexts =>
  cachedComputeWeakChain(contextsOfPackages, [project.structure, catalog], pkg.id, () => {
    // What is remembered holds no rows.
    return new UiComponentContexts({ bound: requirePackage(project.withoutRows(), pkg.id), catalog })
  })

export type UiItemAnalysis = {
  readonly item: UiComponentItem
  /** An item with issues is left out of the generated code. */
  readonly result: Result<UiItemWiring, readonly UiItemIssue[]>
}

/** All items of a component, in their order. */
export const analyzeUiComponent = (
  definition: UiComponentDefinition,
  contexts: UiComponentContexts,
): Result<readonly UiItemAnalysis[], UiOwnerFailure> =>
  Result.map(contexts.of(definition), (context) =>
    Array.from(definition.items.values(), (item) => {
      const className = item.componentClassName
      const isTaken = className !== '' && contexts.itemOfClass(definition.target, className) !== item.id
      const result = analyzeUiComponentItem(item, UiComponentDefinition.itemDefects(definition, item.id), context)
      return isTaken && result.kind === 'success'
        ? { item, result: Result.failure([{ kind: 'classNameTaken', slot: UiSlot.className, className }]) }
        : { item, result }
    }),
  )

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** Items that are left out of the generated code, and components without anything to show. */
export const componentFaults = (checked: CheckedPackage): readonly Fault[] => {
  const { bound, catalog } = checked
  if (bound.pkg.uiComponents.size === 0) return NO_FAULTS
  return cachedComputeWeakChain(faultsOfPackages, [bound.project.structure, catalog], bound.pkg.id, () => {
    const contexts = uiComponentContextsOf(checked)
    const faults = bound.pkg.uiComponents.toArray().flatMap((definition) => {
      const subject = { kind: 'uiComponent', packageId: bound.pkg.id, definitionId: definition.id } as const
      return faultsOf(definition, contexts).map((source): Fault => {
        const isError = source.kind === 'target' ? source.failure !== 'elementsWithoutKey' : isLossOf(source.issue)
        return { family: 'uiComponent', subject, tier: isError ? 'error' : 'warning', source }
      })
    })
    return faults.length === 0 ? NO_FAULTS : faults
  })
}

function faultsOf(definition: UiComponentDefinition, contexts: UiComponentContexts): readonly UiComponentFault[] {
  const analysis = analyzeUiComponent(definition, contexts)
  if (analysis.kind === 'failure') {
    const { kind } = analysis.error
    // The page of the type tells what it builds on and lacks.
    return kind === 'sourceNotOperable' ? [] : [{ kind: 'target', failure: kind }]
  }
  const owner = Result.valueOrUndefined(contexts.ownerOf(definition.target))
  // Nothing of the component can be generated before.
  if (owner?.isKeyed === false) return [{ kind: 'target', failure: 'elementsWithoutKey' }]
  return analysis.value.flatMap(({ item, result }): readonly UiComponentFault[] => {
    if (result.kind === 'success') return []
    return result.error.map((issue) => ({ ...itemPlaceOf(item), issue }))
  })
}
