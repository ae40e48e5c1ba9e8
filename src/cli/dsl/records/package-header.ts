import type { PackageSpec } from '#cli/dsl/module/definition-types.ts'
import { storedDisplay } from '#cli/dsl/types/stored-values.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import type { StoredManifest } from '#host/packages/package-files/file-schemas.ts'
import type { BuildError } from './build-error.ts'

type PackageHeader = { readonly header: StoredManifest; readonly errors: BuildError[] }

/** A package is called by its id until people name it in the window. */
export function packageHeader({ id, version, dependencies = {}, display: written }: PackageSpec): PackageHeader {
  const errors: BuildError[] = []
  // The id ledger is made of this id, and would call all that it holds gone.
  if (PackageId.create(id).kind === 'failure') {
    const message = `no package can have the id ${JSON.stringify(id)}: use letters, digits, and of other characters only . _ - + and @`
    errors.push({ kind: 'schemaValidation', path: 'package.id', message })
  }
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
