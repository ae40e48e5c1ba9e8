/*
 * Gives a callback that adds a further program to an action property of the resource and then
 * shows the new one. The order matters: entries of the page are applied first, and if one is held
 * back, the edit is not run at all.
 */
import { AppRoutes } from '#core/contract/app-routes.ts'
import { addSecondAction } from '#core/editing/resources/second-action.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { applyFirst } from '#ui/pages/master-data-resource/apply-first.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'

/** Adds an action to a list that has some, and leads to its page. The draft is applied before. */
export function useSecondAction({
  resource,
}: Pick<ResourceDraft<MasterDataResource, object>, 'resource'>): (propertyName: KvxPropertyName) => void {
  const { pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const show = useShowNew()
  return (propertyName) => {
    if (!applyFirst()) return
    const programs = resource.actionPropertyBindings.filter((group) => group.propertyName === propertyName)
    // One fresh id for each program that the property already has, besides the id of the new one:
    // two existing programs make three ids in all.
    const movedIds = programs.map(() => MasterDataResourceId.generate())
    const newId = MasterDataResourceId.generate()
    const added = run(addSecondAction({ edit: { base: resource, edited: resource }, propertyName, newId, movedIds }))
    // Without a success there is no new id to lead to, so the page stays.
    if (added.kind === 'failure') return
    show(added.value, AppRoutes.masterResourceUrl(pkg.id, added.value))
  }
}
