import { useEffect, useMemo, useState } from 'react'
import { findPropertyUsages, type PropertyUsages } from '#core/editing/domain-type/views/property-usages.ts'
import { findTypeUsages, type TypeUsages } from '#core/editing/domain-type/views/type-usages.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type PropertySections, planPropertySections } from './property-sections.ts'

/** What is selected on the page of a type: the type itself, or one of its properties. */
export type UsageSubject = {
  readonly typeId: DomainTypeId
  readonly property?: { readonly id: PropertyId; readonly bindingHint: BindingHint } | undefined
}

type Usages =
  | { readonly kind: 'type'; readonly usages: TypeUsages }
  | {
      readonly kind: 'property'
      readonly sections: PropertySections
      readonly uiComponents: readonly ProblemSubject[]
    }

type Question = { readonly project: Project; readonly pkg: Package } & UsageSubject

const NO_USAGES: PropertyUsages = { sites: [], uiComponents: [] }

const answers = new WeakMap<Question, Usages>()

const answer = (question: Question): Usages => cachedCompute(answers, question, () => usagesOf(question))
const answered = (question: Question): Usages | undefined => answers.get(question)

function usagesOf({ project, pkg, typeId, property }: Question): Usages {
  if (property === undefined) return { kind: 'type', usages: findTypeUsages({ project, pkg, typeId }) }
  const { catalog } = useCatalogStore.getState()
  const found = findPropertyUsages({ project, pkg, typeId, propertyId: property.id, catalog })
  const { sites, uiComponents } = found.kind === 'success' ? found.value : NO_USAGES
  return { kind: 'property', sections: planPropertySections(sites, property.bindingHint), uiComponents }
}

/** Nothing before the first answer; after an edit the last one stays until there is a new one. */
export function useUsages({ typeId, property }: UsageSubject): Usages | undefined {
  const { project, pkg } = usePackagePage()
  const { id: propertyId, bindingHint } = property ?? {}
  const asked = `${pkg.id}/${typeId}/${propertyId}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: uses follow from the structure alone
  const question = useMemo(
    () => ({ project, pkg, typeId, property: propertyId && bindingHint && { id: propertyId, bindingHint } }),
    [project.structure, pkg.id, typeId, propertyId, bindingHint],
  )
  const computation = useScheduledComputation(question, answer, { peek: answered, priority: true })
  const current = computation?.status === 'done' ? computation.value : undefined
  const [last, setLast] = useState<{ readonly asked: string; readonly usages: Usages }>()
  useEffect(() => {
    if (current !== undefined) setLast({ asked, usages: current })
  }, [asked, current])
  return current ?? (last?.asked === asked ? last.usages : undefined)
}
