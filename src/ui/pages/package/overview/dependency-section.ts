import type { PackageId } from '#core/values/names/identifiers.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

/** Whether the dependencies of a package are shown. */
export const useDependenciesOpen = (ownerId: PackageId) => usePageState(`package.dependencies.${ownerId}`, true)

export const dependencyTestId = (packageId: PackageId): string => `dependency-${packageId}`

/** Leads to what can be done about a dependency on the same page. */
export function useShowDependency(ownerId: PackageId): (packageId: PackageId) => void {
  const [, setIsOpen] = useDependenciesOpen(ownerId)
  return (packageId) => {
    setIsOpen(true)
    // Its line is drawn by then.
    setTimeout(() => {
      const line = document.querySelector(`[data-testid="${CSS.escape(dependencyTestId(packageId))}"]`)
      line?.scrollIntoView({ block: 'nearest' })
      line?.querySelector<HTMLElement>('button, a')?.focus()
    })
  }
}
