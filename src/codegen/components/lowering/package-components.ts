import type { SettledBinders } from '#codegen/binders/context/settled-binders.ts'
import type { EvaluatedDefinition, UiTargetFailure } from '#codegen/components/planning/definition.ts'
import { UiComponentPlanningAnalysis } from '#codegen/components/planning/planning-analysis.ts'
import { withSentValues } from '#core/deploy/reads/sent-values.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { typeResolutionLineage } from '#core/model/project/types/type-resolutions.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { itemPlaceOf } from '#core/validation/ui-components/component-fault.ts'
import { isLossOf } from '#core/validation/ui-components/item-issue.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import { type ClassRequest, componentTasksOf } from './component-classes.ts'
import type { UiComponentPlan, UiComponentWarning } from './component-plans.ts'

const plans = new WeakChainCache<ReadonlyMap<PackageId, UiComponentPlan>>()

/**
 * The components of all packages. `project` has the rows: fixed values name them by the ids under which the game finds
 * them. The same object as long as these and the types stay.
 */
export function planUiComponentGeneration(
  binders: SettledBinders,
  project: Project,
): ReadonlyMap<PackageId, UiComponentPlan> {
  const { structure } = withSentValues(project)
  return cachedComputeWeakChain(plans, [binders, structure], '', () => {
    const judged = Array.from(structure).flatMap(({ id: packageId, uiComponents }) => {
      const analysis = new UiComponentPlanningAnalysis(binders, packageId)
      return Array.from(uiComponents, (definition): JudgedComponent => {
        return { packageId, definition, evaluation: analysis.definition(definition) }
      })
    })
    const tasks = componentTasksOf(
      binders,
      judged.flatMap((component) => classRequests(binders, component)),
    )
    return new Map(
      Array.from(structure, ({ id }): [PackageId, UiComponentPlan] => {
        const warnings = judged.filter(({ packageId }) => packageId === id).flatMap(leftOut)
        return [id, { tasks: tasks.filter(({ emittedBy }) => emittedBy === id), warnings }]
      }),
    )
  })
}

type JudgedComponent = {
  readonly packageId: PackageId
  readonly definition: UiComponentDefinition
  readonly evaluation: Result<EvaluatedDefinition, UiTargetFailure>
}

function classRequests(
  { planning: { project } }: SettledBinders,
  { packageId, definition, evaluation }: JudgedComponent,
): readonly ClassRequest[] {
  if (evaluation.kind === 'failure') return []
  const { items, models } = evaluation.value
  const bound = requirePackage(project, packageId)
  const shown = bound.requireTypeResolution(bound.pkg, definition.target.hostTypeId)
  const lineage = [shown, ...typeResolutionLineage(shown)]
    .reverse()
    .flatMap(({ declaration }) => [declaration.packageId, declaration.domainTypeId])
  return items.map((item) => ({ ...item, packageId, definitionId: definition.id, models, lineage }))
}

/** A component without items lacks nothing yet. */
function leftOut({
  definition: { id: definitionId, items },
  evaluation,
}: JudgedComponent): readonly UiComponentWarning[] {
  if (evaluation.kind === 'failure') {
    const isBroken = evaluation.error === 'typeGone' || evaluation.error === 'listGone'
    if (items.size === 0) return []
    return isBroken
      ? Array.from(items.values(), ({ componentClassName: className }) => ({ definitionId, className, isBroken }))
      : [{ definitionId, isBroken }]
  }
  const { models, items: evaluated } = evaluation.value
  return evaluated.flatMap(({ item, result }) => {
    if (result.kind === 'success') return []
    const [issue] = result.error
    const className = `${models.binder.data.typeName}${item.componentClassName}`
    return [
      {
        definitionId,
        className,
        ...(item.componentClassName === '' && { namelessItem: itemPlaceOf(item) }),
        ...(issue ? { issue } : {}),
        isBroken: result.error.some(isLossOf),
      },
    ]
  })
}
