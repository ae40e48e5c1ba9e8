import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { resolveUserDataBinderMount } from '#core/model/bound-resources/user-data-mounts.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { userDataLoaderAvailability } from './loader-availability.ts'
import { selectUserDataLoaders, selectUserDataLoadersOnElement } from './loader-selection.ts'

/** The master data in whose rows the lists of user data are projected. */
export type AncestorMasterSelection =
  { readonly kind: 'missing' | 'ambiguous' } | { readonly kind: 'selected'; readonly master: MasterDataResource }

/** The master above the model of user data that names none: on a model further up, or one whose keys it shares. */
export function resolveAncestorMaster(
  userModel: ModelCatalog,
  { masterDataResources }: Pick<PackageStructure, 'masterDataResources'>,
  catalog: Catalog,
): AncestorMasterSelection {
  const candidates = masterDataResources.toArray().filter(({ location }) => location.service === userModel.serviceName)
  const { ancestors, missingParent } = catalog.getModelAncestry(userModel)
  const names = ancestors.map(({ name }) => name)
  for (const name of missingParent === undefined ? names : [...names, missingParent]) {
    const selection = selectOne(candidates.filter(({ location }) => location.modelName === name))
    if (selection.kind !== 'missing') return selection
  }
  const parentKeyNames = new Set(userModel.parentKeys.map(({ externalName }) => externalName))
  return selectOne(
    candidates.filter(({ location }) => {
      const model = catalog.getModelFor(location)
      if (model === undefined || model.parent !== undefined || model.keys.length === 0) return false
      return model.keys.every(({ externalName }) => parentKeyNames.has(externalName))
    }),
  )
}

function selectOne([master, ...others]: readonly MasterDataResource[]): AncestorMasterSelection {
  if (master === undefined) return { kind: 'missing' }
  return others.length === 0 ? { kind: 'selected', master } : { kind: 'ambiguous' }
}

type ProjectingUserData = {
  readonly resource: UserDataResource
  /** Of the resource. */
  readonly userModel: ModelCatalog
  /** The package of the resource. */
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

/** One selection for each loader of the resource. */
export function resolveElementProjectionMasters({
  resource,
  userModel,
  bound,
  catalog,
}: ProjectingUserData): readonly AncestorMasterSelection[] {
  const binderMount = resolveUserDataBinderMount(bound.pkg.structure, resource)
  const mounted = { bound, resource, binderMount, catalog }
  const selection =
    binderMount.kind === 'ownType'
      ? selectUserDataLoaders({ ...mounted, typeId: binderMount.mountPath.typeId })
      : selectUserDataLoadersOnElement(mounted)
  if (selection === undefined) return []
  const isReady = (role: 'standalone' | 'linked' | 'crossMounted') =>
    userDataLoaderAvailability(userModel, catalog, role).kind === 'ready'
  const { master, standalone } = selection
  const masters: AncestorMasterSelection[] = []
  if (standalone && isReady('standalone')) masters.push(resolveAncestorMaster(userModel, bound.pkg, catalog))
  if ((master.kind === 'linked' || master.kind === 'crossMounted') && isReady(master.kind)) {
    masters.push({ kind: 'selected', master: master.resource })
  }
  return masters
}

export type ElementProjectionMasters = {
  readonly masterModels: readonly ModelCatalog[]
  readonly masterWarning?: 'elementProjectionMasterAmbiguous' | 'elementProjectionMasterMissing'
}

/** Which master data element projections read, and whether that is certain. */
export function judgeElementProjectionMasters(question: ProjectingUserData): ElementProjectionMasters {
  const selections = resolveElementProjectionMasters(question)
  const masters = selections.flatMap((selection) => (selection.kind === 'selected' ? [selection.master] : []))
  const masterModels = masters.flatMap(({ location }) => question.catalog.getModelFor(location) ?? [])
  if (selections.some(({ kind }) => kind === 'ambiguous')) {
    return { masterModels, masterWarning: 'elementProjectionMasterAmbiguous' }
  }
  return selections.length > 0 && masters.length === 0
    ? { masterModels, masterWarning: 'elementProjectionMasterMissing' }
    : { masterModels }
}
