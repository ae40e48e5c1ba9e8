import { binderTargetKey, binderTargetOf } from '#codegen/binders/context/binder-target.ts'
import { planningOf } from '#codegen/binders/context/planning.ts'
import { planParentWrites } from '#codegen/binders/parent-rows/plan-parent-writes.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { normalizeNamespacePrefix } from '#core/model/project/project-snapshot-codec.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { HandlerTask } from './handler-tasks.ts'
import { planHandlerDraft } from './plan-handlers.ts'

/** The others are what these are made of. */
const FOR_SCENES: ReadonlySet<HandlerTask['template']> = new Set([
  'handler',
  'listHandler',
  'listItemHandler',
  'listByRefHandler',
])

/**
 * Tells which components can be put into a scene for the rows of a type. There are none for a type without a class, and
 * no answer for one that keeps its package from being generated.
 */
export function handlerClassNames(
  project: Project,
  catalog: Catalog,
): (type: PackageTypeKey) => readonly string[] | undefined {
  const binders = planParentWrites(planningOf(project, catalog, normalizeNamespacePrefix(project.namespacePrefix)))
  const { planning, draftsByPackage, entriesByTarget, unavailableScopes } = binders
  const refused = new Set([
    ...unavailableScopes.keys(),
    ...Array.from(draftsByPackage.values())
      .flat()
      .flatMap(({ type, result }) =>
        result.kind === 'error' && result.error.isFatal ? [binderTargetKey(type.target)] : [],
      ),
  ])
  return (type) => {
    const target = binderTargetOf(planning, { kind: 'ordinary', type })
    const key = target && binderTargetKey(target)
    if (key !== undefined && refused.has(key)) return undefined
    const binder = key === undefined ? undefined : entriesByTarget.get(key)
    return (binder ? planHandlerDraft(binders, binder) : [])
      .filter(({ template }) => FOR_SCENES.has(template))
      .map(({ fileName }) => fileName.replace(/\.cs$/, ''))
  }
}
