import type { Effects } from '#core/project-report/effects.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { FindingNames } from './finding-names.ts'

/**
 * What an error of a package stops, where nobody expects it: other packages, or the generated code of a project that can
 * be deployed.
 */
export function effectText(
  { refusedPackages, stopsCode }: Effects,
  toldIn: PackageId,
  { t, package: nameOf, list }: FindingNames,
): string | undefined {
  const others = refusedPackages.filter((packageId) => packageId !== toldIn)
  if (others.length > 0) {
    return t('findings:effects.packages', { packages: list(others.map((packageId) => nameOf({ packageId }))) })
  }
  return stopsCode && refusedPackages.length === 0 ? t('findings:effects.code') : undefined
}
