import { useMemo } from 'react'
import { judgeGeneratedRestoration } from '#core/editing/domain-type/views/restorability.ts'
import { wordBinderWarning } from '#core/messages/generation/binder-warnings.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { useForecast } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** Why values of master data stay empty in the game, by the name of their property. */
export type LostValues = ReadonlyMap<string, readonly string[]>

/** As the last run of the generator has shown it. */
export function useLostValues({ packageId, domainTypeId }: PackageTypeKey): LostValues {
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  const names = useFindingNames(project)
  const warnings = useForecast('generation')?.forecast.warnings
  return useMemo(() => {
    const groups = (warnings ?? []).flatMap((fault) => (fault.kind === 'codeWarnings' ? [fault.group] : []))
    if (names === undefined || groups.length === 0) return NOTHING
    const lost = judgeGeneratedRestoration({ project, catalog, type: { packageId, domainTypeId }, warnings: groups })
    return new Map(
      Array.from(lost, ([name, values]) => [name, values.map((value) => wordBinderWarning(value, names).fact)]),
    )
  }, [project, catalog, names, warnings, packageId, domainTypeId])
}

const NOTHING: LostValues = new Map()
