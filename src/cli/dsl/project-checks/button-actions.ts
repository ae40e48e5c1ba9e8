/*
 * Compares the action that each button calls with the actions declared at the place its UI
 * component is aimed at. The two sides meet as strings, so the check relies on `stableKey` and
 * `ExternalResourceRef.actionKey` writing the same action in the same way.
 */
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { UiButtonActionItem } from '#core/model/ui-components/component-item.ts'
import type { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { Result } from '#core/values/result.ts'

/** Buttons that call an action which nothing in the package declares. */
export const buttonDelegatedActionProblems = (pkg: Package, project: Project): readonly string[] =>
  pkg.uiComponents.toArray().flatMap(({ target, items }) => {
    const declared = new Set(delegatedActionKeys(pkg, project, target))
    return Array.from(items.values()).flatMap((item) => {
      if (item.kind !== 'buttonAction') return []
      const button = `${target.hostTypeId}: button "${item.name}"`
      const called = UiButtonActionItem.target(item)
      if (called.kind === 'failure') return [`${button} has a missing ${called.error.field}`]
      const { targetResource, targetActionKey } = called.value
      const key = ExternalResourceRef.actionKey(targetResource, targetActionKey)
      // Only resources of this package are judged: a button on a resource of another package
      // passes, declared or not.
      return targetResource.sourcePackageId !== pkg.id || declared.has(key)
        ? []
        : [`${button} names a delegated action this package does not declare: ${key}`]
    })
  })

/**
 * An empty property path means the host type itself; a longer one leads to the schema of an inline
 * element. A target that does not resolve gives an empty list, so its buttons on resources of this
 * package are reported.
 */
function delegatedActionKeys(
  pkg: Package,
  project: Project,
  { hostTypeId, propertyPath: [first, ...rest] }: UiComponentTarget,
): readonly string[] {
  const resolved = project.typeIndex.resolvedTypeInPackage(pkg, hostTypeId)?.resolved
  if (first === undefined) return resolved?.delegatedActions.map(({ authored }) => authored.stableKey) ?? []
  const site = resolved && Result.valueOrUndefined(resolved.resolveInlineElementSchema([first, ...rest]))
  return site?.schema.delegatedActions.toArray().map(({ stableKey }) => stableKey) ?? []
}
