import type { Catalog } from '#core/catalog/catalog.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { collectActionProgramUsages } from './action-program-usages.ts'
import {
  collectMasterDataPropertyBindings,
  collectUserDataPropertyBindings,
  PropertyBindingScan,
} from './binding-scan.ts'
import { collectExpressionPropertyUsages } from './expression-usages.ts'
import { collectMountScopeUsages } from './mount-scope-usages.ts'
import { collectOverlayTransformUsages } from './overlay-transform-usages.ts'
import type { PropertyUsageSite } from './usage-sites.ts'
import { canonicalTypeUsageTarget, type PropertyUsageTarget } from './usage-targets.ts'

type UsedProperty = Pick<DomainTypeProperty, 'id' | 'type'>

type UsingResources = {
  readonly masterData: Iterable<MasterDataResource>
  readonly userData: Iterable<UserDataResource>
}

/**
 * Who in the package uses a property: bindings of master data, then of user data, the choice of rows, expressions. An
 * undetermined use counts as one: nobody may tell people that a property is unused while a mount leads nowhere.
 */
export function enumeratePropertyUsages(
  bound: ProjectPackage,
  catalog: Catalog | undefined,
  target: PropertyUsageTarget,
  property: UsedProperty,
  resources: UsingResources = { masterData: bound.pkg.masterDataResources, userData: bound.pkg.userDataResources },
): readonly PropertyUsageSite[] {
  const scan = new PropertyBindingScan(bound, target)
  const masterData = [...resources.masterData]
  collectMasterDataPropertyBindings(
    scan,
    masterData.filter((resource) => mayName(resource, property)),
  )
  collectActionProgramUsages(scan, catalog, masterData)
  collectOverlayTransformUsages(scan, masterData)
  collectUserDataPropertyBindings(scan, resources.userData)
  collectMountScopeUsages(scan, catalog, masterData, property)
  collectExpressionPropertyUsages(scan, masterData)
  return scan.sites
}

const storedTexts = new WeakMap<MasterDataResource, string>()

/** Spares most resources a closer look. A list is also read by resources that take over a mount in it. */
function mayName(resource: MasterDataResource, { id, type }: UsedProperty): boolean {
  if (type.kind === 'list') return true
  const text = cachedCompute(storedTexts, resource, () => JSON.stringify(MasterDataResource.toSnapshotDto(resource)))
  return text.includes(JSON.stringify(id))
}

const answersOfStructure = new WeakMap<ProjectStructure, Map<string, boolean>>()

const needsValues = (usage: PropertyUsageSite): boolean => !('source' in usage && usage.source.kind === 'actionProgram')

/** Tells whether master data of the packages needs the values of a property of a type, certainly or maybe. */
export function masterDataPropertyReads(
  project: Project,
  type: PackageTypeKey,
  packages: readonly Package[],
): (property: UsedProperty) => boolean {
  const bounds = packages.map(({ id }) => requirePackage(project, id))
  const asked = [type.packageId, type.domainTypeId, ...packages.map(({ id }) => id)].join('/')
  return (property) =>
    cachedComputeTwoLevel(
      answersOfStructure,
      project.structure,
      `${asked}/${property.id}/${property.type.kind === 'ref'}`,
      () => {
        const target = canonicalTypeUsageTarget({ project }, type, property.id)
        return bounds.some((bound) => {
          const resources = { masterData: bound.pkg.masterDataResources, userData: [] }
          return enumeratePropertyUsages(bound, undefined, target, property, resources).some(needsValues)
        })
      },
    )
}
