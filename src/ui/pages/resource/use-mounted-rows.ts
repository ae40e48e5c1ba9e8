import type { MountDecision } from '#core/editing/bindings/mount-options.ts'
import { extendMountedType } from '#core/editing/resources/extend-mounted-type.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'

/** The rows of a choice. A type of another package gets its extension first, which is an edit of its own. */
export function useMountedRows(): (decision: MountDecision) => Result<MountPath | undefined, DisplayError> {
  const { pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  return (decision) => {
    if (decision.kind === 'mount') return Result.success(decision.mountPath)
    if (decision.kind !== 'mountThroughNewOverlay') return Result.success(undefined)
    const extended = run(extendMountedType(decision.mountPath), { silent: true })
    return Result.map(extended, ({ typeId, typeName, isNew }) => {
      if (isNew) showSuccess((t) => t('pages:masterDataResourceEditor.rowType.extended', { name: typeName }))
      return MountPath.local(typeId)
    })
  }
}
