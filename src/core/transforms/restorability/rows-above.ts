/** Values that the actions of a resource take from rows above. */
import type { Catalog } from '#core/catalog/catalog.ts'
import { ActionProgram, type DomainPropertyProgram } from '#core/model/bindings/action-program.ts'
import { type BindingSource, isDependencyResource } from '#core/model/bindings/binding-source.ts'
import { TransformCall } from '#core/model/bindings/transform-invocation.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties, mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { resolveParentScopeAncestor } from '#core/rows/binding-analysis/sources/source-scopes.ts'
import { planParentRowScope } from '#core/rows/row-scopes/parent-row-scope.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** The rows whose properties a call hands on. */
export type CalledFor = { readonly coordinate: RowSourceCoordinate; readonly properties: EffectiveProperties }

/**
 * Ancestors are searched for among the resources of `bound.pkg`, while the catalog serves only to
 * plan the row scope.
 */
type SendingResource = {
  readonly bound: ProjectPackage
  readonly resource: MasterDataResource
  readonly catalog: Catalog
}

/**
 * One property of the rows above. The list that is built from these is not cleared of duplicates,
 * so that a property read by two arguments stands in it twice.
 */
export type ValueFromAbove = { readonly rows: CalledFor; readonly propertyId: PropertyId }

/**
 * Goes from path to site to coordinate and stops at the first step that gives nothing, so that a
 * missing mount and a path without a site both end as undefined.
 */
export function rowsAt(bound: ProjectPackage, mount: MountPath | undefined): CalledFor | undefined {
  const site = mount && bound.resolveMountPathToSite(mount)
  const coordinate = site && mountedSiteRowSourceCoordinate(site)
  return coordinate && { coordinate, properties: mountedSiteEffectiveProperties(site) }
}

/** A resource above can read the very same row. */
export const staysInRow = (source: BindingSource, sending: SendingResource): boolean =>
  source.scopes.length === 0 || rowAbove(source, sending) === 'sameRow'

/** Nothing where the source leaves the package, or names a resource that is gone. */
function rowAbove(source: BindingSource, { bound, resource, catalog }: SendingResource) {
  // One scope of this sort is enough, whatever the other scopes are.
  if (source.scopes.some(isDependencyResource)) return undefined
  const { masterDataResources } = bound.pkg
  const above = resolveParentScopeAncestor({ source, masterDataResources })
  // Undefined is neither 'sameRow' nor 'otherRow'. `staysInRow` is then false for a source that
  // has scopes, and `valuesFromAbove` leaves the source out.
  if (above.kind === 'failure' || above.value === undefined) return undefined
  const rows = planParentRowScope({ resource, ancestor: above.value, bound, catalog })
  // A plan that fails counts as another row. Only a plan that succeeds and says so makes it the
  // same one.
  return rows.kind === 'success' && rows.value.kind === 'sameRow' ? 'sameRow' : 'otherRow'
}

export function valuesFromAbove(program: ActionProgram, sending: SendingResource): readonly ValueFromAbove[] {
  const sources = ActionProgram.collectSources(program).filter((source) => rowAbove(source, sending) === 'otherRow')
  // For a domain property the sources only decide whether there is anything to look for. The
  // properties themselves come from the materialized transforms, not from the terminals of these
  // sources.
  if (program.kind === 'domainProperty') return sources.length === 0 ? [] : valuesLaidOver(program, sending)
  return sources.flatMap(({ terminal }) => {
    // A terminal that is not direct, or whose mount path leads to no rows, adds nothing, even
    // though its row lies above.
    const rows = terminal.kind === 'direct' ? rowsAt(sending.bound, terminal.mountPath) : undefined
    return rows ? [{ rows, propertyId: terminal.propertyId }] : []
  })
}

/** Those that transforms of packages write into the actions that a row above stores. */
function valuesLaidOver(
  program: DomainPropertyProgram,
  { bound, resource }: SendingResource,
): readonly ValueFromAbove[] {
  // The program is found by identity. An equal copy of it matches no resolution and gives an empty
  // list.
  const resolution = materializeResolutions(resource, bound).find(({ target }) => target.program === program)
  if (resolution === undefined) return []
  return materializeContextsOf(resolution).flatMap(({ transform, hostResolution }) => {
    const { canonicalType: type, resolved } = hostResolution
    // Without a type there is no coordinate by which to name the rows.
    if (type === undefined) return []
    const rows: CalledFor = { coordinate: { kind: 'ordinary', type }, properties: resolved.effectiveProperties }
    return TransformCall.argumentsDepthFirst(transform.invocation).flatMap(({ source }) =>
      source.kind === 'domainProperty' ? [{ rows, propertyId: source.propertyId }] : [],
    )
  })
}
