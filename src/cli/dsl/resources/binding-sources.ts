import type { SourceScopeSpec, SourceSpec, SourceTerminalSpec } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import { resolveMount, resolveTargetMount, slotsOfTarget } from '#cli/dsl/references/mounts.ts'
import { resolvePropertySlot } from '#cli/dsl/references/property-slots.ts'
import { slotsOfType } from '#cli/dsl/references/type-entries.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import type { PlannedMasterData, PlannedUserData } from './plan-resources.ts'

/** The resource whose bindings are built. */
export type BindingSite = {
  readonly context: BuildContext
  readonly resource: PlannedMasterData | PlannedUserData
}

/** Where a binding reads a property: the resources on the way, then the property. */
export function materializeBindingSource(
  site: BindingSite,
  { scopes, terminal }: SourceSpec,
  parameterName: string,
): StoredRecord {
  let parents = 0
  const scopeRecord = (scope: SourceScopeSpec): StoredRecord => {
    if (scope.kind === 'parent') {
      parents += 1
      return { kind: scope.kind, parentResourceId: parentId(site, parents, parameterName) }
    }
    const { kind, sourcePackageId = '', resourceKind = 'masterData', resourceId = '' } = scope
    requireDependency(site.context, sourcePackageId, placeOf(site, parameterName))
    return { kind, sourcePackageId, resourceKind, resourceId }
  }
  return { scopes: scopes.map(scopeRecord), terminal: terminalRecord(site, terminal, parameterName) }
}

const placeOf = ({ resource }: BindingSite, parameterName: string): string =>
  `resource ${resource.id}, field ${parameterName}`

function parentId({ context, resource }: BindingSite, distance: number, parameterName: string): string {
  const parent = resource.ancestors[distance - 1]
  if (parent === undefined) {
    const { packageId: packageName } = context
    context.errors.push({ kind: 'unresolvedParentBinding', packageName, resourceId: resource.id, parameterName })
  }
  return parent?.id ?? ''
}

function terminalRecord(site: BindingSite, terminal: SourceTerminalSpec, parameterName: string): StoredRecord {
  const { context } = site
  const place = placeOf(site, parameterName)
  const quoted = JSON.stringify(parameterName)
  if (terminal.kind === 'direct') {
    const { kind, target, propertyName } = terminal
    const { mountPath } = resolveTargetMount(context, target, place)
    const slots = slotsOfTarget(context, target)
    // A path that leads nowhere was told with its mount.
    const propertyId = slots && resolvePropertySlot(context, slots, propertyName, `Source.direct in ${quoted}`)
    return { kind, mountPath, propertyId: propertyId ?? propertyName }
  }
  const { kind, origin, refChain, propertyName } = terminal
  const slot = `Source.idRef in ${quoted}`
  let current = origin
  const hops = refChain.map(({ refPropertyName, target }, index) => {
    const hopSlot = `${slot} hop ${index} refPropertyName`
    const refPropertyId = resolvePropertySlot(context, slotsOfType(context, current), refPropertyName, hopSlot)
    current = target
    return { refPropertyId, targetMountPath: resolveMount(context, target, `${place}, Source.idRef`).mountPath }
  })
  const propertyId = resolvePropertySlot(context, slotsOfType(context, current), propertyName, slot)
  return { kind, refChain: hops, propertyId }
}
