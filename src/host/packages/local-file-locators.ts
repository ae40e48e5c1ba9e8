import { z } from 'zod'
import type { ProjectSnapshot } from '#core/contract/project-channels.ts'

/** A package in a folder of its own, as a project names it. */
export type LocalFileLocator = { readonly packageId: string; readonly path: string }

/** As much of a package snapshot as tells where packages are read from. */
const sourcedPackage = z.object({
  id: z.string(),
  source: z.unknown(),
  dependencies: z.array(z.object({ packageId: z.string(), source: z.unknown() })),
})

const localFileSource = z.object({ kind: z.literal('localFile'), path: z.string() })

/** Each once, in the order in which the project names them: a package before what it depends on. */
export function localFileLocatorsOf({ packages }: ProjectSnapshot): readonly LocalFileLocator[] {
  const locators = new Map<string, LocalFileLocator>()
  const add = (packageId: string, source: unknown) => {
    const localFile = localFileSource.safeParse(source)
    if (!localFile.success) return
    const { path } = localFile.data
    const key = JSON.stringify([packageId, path])
    if (!locators.has(key)) locators.set(key, { packageId, path })
  }
  for (const value of packages) {
    const snapshot = sourcedPackage.safeParse(value)
    // Such a package fails to be restored, and the restore says why.
    if (!snapshot.success) continue
    const { id, source, dependencies } = snapshot.data
    add(id, source)
    for (const dependency of dependencies) add(dependency.packageId, dependency.source)
  }
  return [...locators.values()]
}
