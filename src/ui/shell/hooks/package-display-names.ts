import { useMemo } from 'react'
import { type PackageSummary, selectPackageSummaries, useProjectStore } from '#ui/shell/stores/project-store.ts'

/** Undefined for a package that the project lacks. */
type PackageDisplayNameLookup = (packageId: string) => string | undefined

export function usePackageDisplayNameLookup(): PackageDisplayNameLookup {
  const summaries = useProjectStore(selectPackageSummaries)
  return useMemo(() => buildPackageDisplayNameLookup(summaries), [summaries])
}

export function buildPackageDisplayNameLookup(
  summaries: readonly Pick<PackageSummary, 'id' | 'name'>[],
): PackageDisplayNameLookup {
  const names = new Map<string, string>(summaries.map(({ id, name }) => [id, name]))
  return (packageId) => names.get(packageId)
}
