import { binderTargetKey } from '#codegen/binders/context/binder-target.ts'
import type { SettledBinders } from '#codegen/binders/context/settled-binders.ts'
import type { EvaluatedItem } from '#codegen/components/planning/definition.ts'
import type { ShownModels } from '#codegen/components/planning/shown-models.ts'
import { isSpecialFolder } from '#codegen/csharp-text/folder-names.ts'
import { componentClass } from '#codegen/templates/components/component-parts.ts'
import { itemPlaceOf } from '#core/validation/ui-components/component-fault.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PackageId, UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import type { UiComponentTask } from './component-plans.ts'
import { plannedModelReads, requiredLoadersOf } from './model-reads.ts'
import { componentRecordOf } from './task-builder.ts'

/** An item that asks for a class, whether it can be generated or not. */
export type ClassRequest = EvaluatedItem & {
  readonly packageId: PackageId
  readonly definitionId: UiComponentDefinitionId
  readonly models: ShownModels
  /** The ids of package and type of each declaration, from the one on which all others build to that of the package. */
  readonly lineage: readonly string[]
}

/**
 * Several packages may ask for one class. The last one gets it: those that extend a type stand behind those that they
 * extend, siblings in the order of their ids. Scenes know the class by the first item, also while that is left out.
 */
export function componentTasksOf(
  binders: SettledBinders,
  requests: readonly ClassRequest[],
): readonly UiComponentTask[] {
  const ordered = requests.toSorted((a, b) => compareLineages(a.lineage, b.lineage))
  const byClass = Map.groupBy(ordered, ({ models, item }) =>
    JSON.stringify([binderTargetKey(models.binder.type.target), item.componentClassName]),
  )
  return Array.from(byClass.values()).flatMap((sharing) => taskOf(binders, sharing) ?? [])
}

function compareLineages(a: readonly string[], b: readonly string[]): number {
  const index = a.findIndex((id, at) => id !== b[at])
  return index === -1 ? a.length - b.length : compareIdentifierOrdinal(a[index] ?? '', b[index] ?? '')
}

function taskOf(binders: SettledBinders, sharing: readonly ClassRequest[]): UiComponentTask | undefined {
  const [first] = sharing
  const chosen = sharing.findLast(({ result }) => result.kind === 'success')
  if (first === undefined || chosen?.result.kind !== 'success') return undefined
  const { packageId, definitionId, item, models } = chosen
  const { binder } = models
  const renderable = chosen.result.value
  const record = componentRecordOf(item, {
    ...renderable,
    models,
    requiredLoaders: requiredLoadersOf(binders, binder, renderable.reads),
  })
  return {
    packageId,
    definitionId,
    emittedBy: binder.type.snapshot.resolved.packageId,
    itemIds: sharing.map((request) => request.item.id),
    item: itemPlaceOf(item),
    task: {
      template: 'uiComponent',
      // Classes of other types, and of their rows, can be called the same.
      fileName: `UI/${folderOf(record.typeName)}/${componentClass(record)}.cs`,
      owner: { kind: 'type', type: binder.type.owner, role: 'uiComponent', itemId: first.item.id },
      record,
    },
    modelReads: plannedModelReads(renderable.reads),
  }
}

const folderOf = (typeName: string): string => (isSpecialFolder(typeName) ? `${typeName}-type` : typeName)
