/*
 * Provides the callable transforms of the shown package, and a select that picks one of them. The
 * select looks for the present target among all candidates, but offers just those of the wanted
 * category and leaves out the caller. A choice is reported as a whole candidate; making the new
 * call from it is up to whoever passed onChoose.
 */
import { useMemo } from 'react'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import {
  candidateOfCall,
  type DelegationCandidate,
  delegationCandidatesOf,
  filterCandidatesByCategory,
} from './transform-calls.ts'

/** The transforms that the shown package can call. */
export function useDelegationCandidates(): readonly DelegationCandidate[] {
  // The memo below depends on project.structure instead of project, so a new project object with
  // the same structure keeps the same array of candidates.
  const { project, pkg } = usePackagePage()
  // biome-ignore lint/correctness/useExhaustiveDependencies: transforms follow from the structure alone
  return useMemo(() => delegationCandidatesOf(project, pkg.id), [project.structure, pkg.id])
}

type TransformSelectProps = {
  label: string
  /** What is called now. */
  call: { readonly target: TransformTarget }
  category: ActionCategory
  isEditable: boolean
  /** The transform that calls: it cannot call itself. */
  caller?: ActionTransform
  /** It was just added. */
  defaultOpen?: boolean
  onChoose: (candidate: DelegationCandidate) => void
}

export function TransformSelect(props: TransformSelectProps) {
  const { label, call, category, isEditable, caller, defaultOpen = false, onChoose } = props
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const candidates = useDelegationCandidates()
  // Searched before the category filter, so that a present target of another category is still
  // found and can be named where nothing is editable.
  const selected = candidateOfCall(candidates, call)
  if (!isEditable) return <span className="py-1">{selected?.transform.name}</span>
  // The caller is recognised by object identity. It has to be the very instance that the package
  // holds, or else it is offered too.
  const offered = filterCandidatesByCategory(candidates, category).filter(({ transform }) => transform !== caller)
  return (
    <SearchableSelect
      value={selected?.key}
      options={offered.map(({ key, packageId, packageName, transform }) => ({
        value: key,
        label: transform.name,
        description: nameOf(packageId) ?? packageName,
      }))}
      onValueChange={(key) => {
        // The select reports a key such as p/t, which is turned back into its candidate here; an
        // unknown key is ignored.
        const chosen = candidates.find((candidate) => candidate.key === key)
        if (chosen !== undefined) onChoose(chosen)
      }}
      placeholder={t('pages:domainTypeEditor.actionTransform.choose')}
      searchPlaceholder={t('pages:domainTypeEditor.actionTransform.search')}
      emptyText={t('pages:domainTypeEditor.actionTransform.notFound')}
      aria-label={label}
      defaultOpen={defaultOpen}
      portaled
      testId="transform-target"
    />
  )
}
