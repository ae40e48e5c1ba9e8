import type { PropertyUsageSite } from '#core/transforms/resource-facts/usage-sites.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'
import { BindingUsageRecorder, type RecordedUsages } from './binding-usage-recorder.ts'

type PropertySectionKind = 'masterData' | 'userData' | 'mountScopes' | 'expressions'

export type PropertySection = RecordedUsages & {
  readonly kind: PropertySectionKind
  /** What the property is bound to instead, so that its values do not belong here. */
  readonly orphanedFrom?: BindingHint
}

export type PropertySections = {
  /** Nobody expects a resource to use such a property. */
  readonly hint?: Exclude<BindingHint, 'masterData' | 'userData'>
  readonly sections: readonly PropertySection[]
}

const KINDS: readonly PropertySectionKind[] = ['masterData', 'userData', 'mountScopes', 'expressions']

/** What the panel shows of the uses of a property. The data to which it is bound has its place even without any. */
export function planPropertySections(sites: readonly PropertyUsageSite[], hint: BindingHint): PropertySections {
  const byKind = Map.groupBy(sites, sectionOf)
  const sections = KINDS.flatMap((kind): readonly PropertySection[] => {
    const usages = BindingUsageRecorder.record(byKind.get(kind) ?? [])
    const isExpected = kind === hint
    if (usages.determined.length + usages.undetermined.length === 0 && !isExpected) return []
    const carriesValues = kind === 'masterData' || kind === 'userData'
    const isOrphaned = carriesValues && !isExpected && hint !== 'none' && usages.determined.length > 0
    return [{ kind, ...usages, ...(isOrphaned && { orphanedFrom: hint }) }]
  })
  return hint === 'masterData' || hint === 'userData' ? { sections } : { hint, sections }
}

function sectionOf({ kind, resourceKind }: PropertyUsageSite): PropertySectionKind {
  if (kind === 'mountScope') return 'mountScopes'
  return kind === 'expression' ? 'expressions' : resourceKind
}
