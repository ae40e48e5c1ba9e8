import { type NpmPackageSource, PackageSource } from '#core/model/package-sources/package-source.ts'
import { Result } from '#core/values/result.ts'

/** As registries show a package; an address that says more, such as a version, is not taken for its name. */
const PACKAGE_PAGE = /^https:\/\/[^/]+\/package\/((?:(?:@|%40)[^/]+\/)?[^/?#]+)\/?$/i

/** A typed name, or the one in the address of the package's page. */
export function readRegistryPackage(typed: string): NpmPackageSource | undefined {
  const text = typed.trim()
  const name = PACKAGE_PAGE.exec(text)?.[1]?.replace(/^%40/, '@') ?? text
  return Result.valueOrUndefined(PackageSource.npm(name))
}
