import type { Package } from '#core/model/packages/package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { BuiltFault } from '#core/validation/deployment/built-fault.ts'
import type { Fault } from './findings.ts'

/**
 * Of what a deployment found in an earlier revision of a package, that which may still hold before the next one is
 * tried: nothing about resources that have changed, or above such ones. Whoever fills a field should not read that it is
 * empty.
 */
export function lastingFaults(found: readonly Fault[], before: Package, after: Package): readonly Fault[] {
  if (found.length === 0 || before.masterDataResources === after.masterDataResources) return found
  const changed = new Set<string>()
  for (const [these, others] of [
    [before, after],
    [after, before],
  ] as const) {
    for (const resource of these.masterDataResources) {
      if (others.masterDataResources.get(resource.id) === resource) continue
      changed.add(resource.id)
      changed.add(ParentRef.parentId(resource.parent) ?? '')
    }
  }
  const lasting = found.filter(
    ({ subject, source }) =>
      !('resourceId' in subject && changed.has(subject.resourceId)) &&
      !('cause' in source && 'rowPlaces' in source && resourcesBehind(source).some((id) => changed.has(id))) &&
      // What an action misses may have been added there.
      !('holder' in source && changed.has(source.holder.resourceId)),
  )
  return lasting.length === found.length ? found : lasting
}

/** The resources that the build was at when it came upon the fault, wherever that is mended. */
function resourcesBehind({ cause }: BuiltFault): readonly string[] {
  switch (cause.kind) {
    case 'warning':
      return resourcesNamed(cause.warning)
    case 'report':
      return resourcesNamed(cause.report)
    case 'buildError':
      return [
        ...resourcesNamed(cause.error),
        ...('rows' in cause.error ? cause.error.rows.flatMap(resourcesNamed) : []),
      ]
    case 'emptyCells':
      return resourcesNamed(cause.neededAt.subject)
    default:
      return []
  }
}

const resourcesNamed = (record: object): readonly string[] =>
  ['resourceId', 'parentResourceId'].flatMap((member) => {
    const id: unknown = Reflect.get(record, member)
    return typeof id === 'string' ? [id] : []
  })
