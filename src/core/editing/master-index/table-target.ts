import { AppRoutes } from '#core/contract/app-routes.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** What names the rows of a type in one package: the members of a `MasterDataEditorRequest` without the project. */
export type TableTarget = {
  readonly packageId: PackageId
  readonly domainTypeId: DomainTypeId
  readonly rowOwnerPackageId?: PackageId
}

/** The rows of a type as the package sees them, whether it declares the type or not. */
export function tableTargetIn(project: Project, packageId: PackageId, rowType: PackageTypeKey): TableTarget {
  const pkg = project.getPackage(packageId)
  const [own] = pkg === undefined ? [] : project.typeIndex.declarationsOfRoot(pkg, rowType)
  return own === undefined ? undeclaredTarget(packageId, rowType) : { packageId, domainTypeId: own.id }
}

export const undeclaredTarget = (packageId: PackageId, rowType: PackageTypeKey): TableTarget => ({
  packageId,
  domainTypeId: rowType.domainTypeId,
  rowOwnerPackageId: rowType.packageId,
})

export const tableUrl = ({ packageId, domainTypeId, rowOwnerPackageId: owner }: TableTarget): string =>
  AppRoutes.masterDataViewUrl(packageId, domainTypeId, owner === undefined ? {} : { owner })
