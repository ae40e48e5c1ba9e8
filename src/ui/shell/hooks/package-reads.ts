import { useMemo } from 'react'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useProjectPage } from './use-project-page.ts'

/** What follows from a package and its project, until one of them changes. `compute` stays the same function. */
export function usePackageComputed<Value>(
  packageId: PackageId | undefined,
  compute: (project: Project, pkg: Package) => Value,
): Value | undefined {
  const { project } = useProjectPage()
  const pkg = packageId === undefined ? undefined : project.getPackage(packageId)
  return useMemo(() => pkg && compute(project, pkg), [project, pkg, compute])
}

/** What follows from a package alone. */
export function usePackageEntityComputed<Value>(
  packageId: PackageId | undefined,
  compute: (pkg: Package) => Value,
): Value | undefined {
  const { project } = useProjectPage()
  const pkg = packageId === undefined ? undefined : project.getPackage(packageId)
  return useMemo(() => pkg && compute(pkg), [pkg, compute])
}

type ResourceQuestion<Id, Resource> = {
  readonly packageId: PackageId
  readonly resourceId: Id | undefined
  readonly getResource: (pkg: Package, resourceId: Id) => Resource | undefined
}

export function usePackageResource<Id, Resource>({
  packageId,
  resourceId,
  getResource,
}: ResourceQuestion<Id, Resource>): Resource | null {
  const pkg = useProjectPage().project.getPackage(packageId)
  return (resourceId !== undefined && pkg && getResource(pkg, resourceId)) || null
}
