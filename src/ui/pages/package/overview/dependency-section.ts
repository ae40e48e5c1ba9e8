import { flushSync } from 'react-dom'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

/** Whether the dependencies of a package are shown. */
export const useDependenciesOpen = (ownerId: PackageId) => usePageState(`package.dependencies.${ownerId}`, true)

export const ADD_DEPENDENCY = 'add-dependency'

export const dependencyTestId = (packageId: PackageId): string => `dependency-${packageId}`

/** Leads to what can be done about a dependency on the same page, or to where a missing one is added. */
export function useShowDependency(ownerId: PackageId): (packageId: PackageId) => void {
  const [, setIsOpen] = useDependenciesOpen(ownerId)
  return (packageId) => {
    flushSync(() => setIsOpen(true))
    const line = document.querySelector(`[data-testid="${CSS.escape(dependencyTestId(packageId))}"]`)
    const control =
      line === null
        ? document.querySelector<HTMLElement>(`[data-testid="${ADD_DEPENDENCY}"]`)
        : line.querySelector<HTMLElement>('button, a')
    control?.scrollIntoView({ block: 'nearest' })
    control?.focus()
  }
}
