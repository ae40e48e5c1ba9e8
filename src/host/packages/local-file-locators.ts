import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** A package in a folder of its own, as a project names it. */
export type LocalFileLocator = { readonly packageId: string; readonly path: string }

/**
 * The folders from which a project has packages. Each once, in the order in which the project names them: a package
 * before what it depends on. Folders of packages that it lacks are asked for when it is opened.
 */
export function localFileLocatorsOf({ packages }: Project): readonly LocalFileLocator[] {
  const locators = new Map<string, LocalFileLocator>()
  const add = (packageId: PackageId, source: PackageSource) => {
    if (source.kind !== 'localFile') return
    const held = packages.get(packageId)
    if (held === undefined || PackageSource.isPersistedInProjectDirectory(held.source)) return
    const { path } = source
    const key = JSON.stringify([packageId, path])
    if (!locators.has(key)) locators.set(key, { packageId, path })
  }
  for (const { id, source, dependencies } of packages) {
    add(id, source)
    // A folder that a remote package names was one of its publisher's.
    if (PackageSource.isRemote(source)) continue
    for (const dependency of dependencies) add(dependency.packageId, dependency.source)
  }
  return [...locators.values()]
}
