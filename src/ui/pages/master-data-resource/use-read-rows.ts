/*
 * Mounts the chosen rows first and then moves the draft onto the resulting path through
 * `followMount`. The order matters: mounting can fail, and then an error is shown and the draft
 * stays untouched.
 */
import { followMount } from '#core/editing/bindings/follow-mount.ts'
import type { ReadableRows } from '#core/editing/bindings/mount-options.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useMountedRows } from '#ui/pages/resource/use-mounted-rows.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

/** Puts the resource on other rows, with all that it reads. */
export function useReadRows({
  edit,
}: Pick<ResourceDraft<MasterDataResource, object>, 'edit'>): (rows: ReadableRows) => void {
  const { project, pkg } = usePackagePage()
  const mountRows = useMountedRows()
  return (rows) => {
    const mounted = mountRows(rows)
    if (mounted.kind === 'failure') {
      showError(mounted.error)
      return
    }
    edit((resource) => {
      // An extension that was just made is in the project, though not drawn yet.
      const present = activeTab()?._project ?? project
      // The package is taken from the same project as `present`, because the two are bound
      // together as one revision. If that project does not hold the package, the one from the
      // render is used.
      const bound = requirePackageRevision(present, present.getPackage(pkg.id) ?? pkg)
      return followMount({ resource, mountPath: mounted.value, bound })
    })
  }
}
