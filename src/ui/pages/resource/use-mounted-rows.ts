import type { ReadableRows } from '#core/editing/bindings/mount-options.ts'
import { extendMountedType } from '#core/editing/resources/extend-mounted-type.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'

/** The rows of a choice. A type of another package gets its extension first, which is an edit of its own. */
export function useMountedRows(): (rows: ReadableRows) => Result<MountPath | undefined, DisplayError> {
  const { pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  return (rows) => {
    if (rows.kind === 'mount') return Result.success(rows.mountPath)
    const extended = run(extendMountedType(rows.mountPath), { silent: true })
    return Result.map(extended, ({ typeId, typeName, isNew }) => {
      if (isNew) showSuccess((t) => t('pages:masterDataResourceEditor.rowType.extended', { name: typeName }))
      return MountPath.local(typeId)
    })
  }
}
