/*
 * Supplies a function that words, for one finding, what it affects beyond the shown package. The
 * hook gathers project, package, names, catalog and the state of the deploy forecast; the function
 * works out effects only for errors, and answers undefined for other tiers or while names or a
 * current forecast are absent.
 */
import { effectText } from '#core/messages/findings/effect-text.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { effectsOf } from '#core/project-report/effects.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useForecast } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** What errors of the shown package stop elsewhere; nothing until the project has been judged as it is now. */
export function useEffectText(): (finding: Finding) => string | undefined {
  const { project, pkg } = usePackagePage()
  const names: FindingNames | undefined = useFindingNames(project)
  const catalog = useCatalogStore((state) => state.catalog)
  // A forecast that is not there yet counts as not current, since undefined is not true.
  const isJudged = useForecast('deploy')?.isCurrent === true
  return (finding) =>
    names && isJudged && finding.tier === 'error'
      ? effectText(effectsOf(finding, { project, catalog }), pkg.id, names)
      : undefined
}
