import type { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { resolveActionPropertyInfos } from '#core/transforms/binding-checks/resources/resource-diagnostics.ts'
import type { PropertyBindingScan } from './binding-scan.ts'

/** A resource can set the actions of a property only as long as its rows have the property. */
export function collectActionProgramUsages(
  scan: PropertyBindingScan,
  catalog: Catalog | undefined,
  resources: Iterable<MasterDataResource>,
): void {
  for (const resource of resources) {
    const { actionPropertyBindings, location } = resource
    const mountPath = actionPropertyBindings.length === 0 ? undefined : scan.bound.resolveEffectiveMountPath(resource)
    if (mountPath === undefined || scan.judgeMount(mountPath) !== 'matched') continue
    const infos = resolveActionPropertyInfos(mountPath, scan.bound, catalog?.getModelFor(location))
    const used = infos.find(({ propertyId }) => propertyId === scan.target.propertyId)
    for (const [actionPropertyIndex, { propertyName }] of actionPropertyBindings.entries()) {
      if (propertyName !== used?.propertyName) continue
      scan.add(resource, {
        kind: 'bindingRead',
        determination: 'determined',
        kvxPropertyName: propertyName,
        source: { kind: 'actionProgram' },
        actionProperty: propertyName,
        actionPropertyIndex,
      })
    }
  }
}
