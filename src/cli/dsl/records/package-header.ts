import type { PackageSpec } from '#cli/dsl/module/definition-types.ts'
import { storedDisplay } from '#cli/dsl/types/stored-values.ts'
import type { StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import type { BuildError } from './build-error.ts'

export type PackageHeader = { readonly header: StoredManifest; readonly errors: BuildError[] }

/** A package is called by its id until people name it in the window. */
export function packageHeader({ id, version, dependencies = {}, display: written }: PackageSpec): PackageHeader {
  const errors: BuildError[] = []
  if (Object.hasOwn(dependencies, id)) errors.push({ kind: 'selfDependencyNotAllowed', packageId: id })
  const display = storedDisplay({ errors }, written, 'package.display')
  const header = {
    id,
    name: id,
    version,
    ...(Object.keys(dependencies).length > 0 && { dependencies: { ...dependencies } }),
    ...(display !== undefined && { display }),
  }
  return { header, errors }
}
