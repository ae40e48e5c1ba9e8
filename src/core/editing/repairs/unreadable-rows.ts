import { requireEditable } from '#core/editing/domain-type/commands/command-input.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'

/** The type that is gone while the package still has rows of it. One of a package that is missing may come back. */
export function goneTypeOf({ family, source }: Finding, project: Project): PackageTypeKey | undefined {
  if (family !== 'package' || source.kind !== 'unhostedRow') return undefined
  const { type, typeLabel, issue } = source.row
  const isGone =
    issue.kind === 'rowTypeUnreadable'
      ? issue.reason === 'ownerDeclaresNoType'
      : issue.kind === 'overlayInstanceOrphaned' && typeLabel.kind === 'unresolved'
  return isGone && project.getPackage(type.packageId) !== undefined ? type : undefined
}

/** Also what the package changes in such rows of others. Gives the number of both. */
export const deleteUnreadableRows =
  (type: PackageTypeKey): PackageCommand<number, ApplicationError> =>
  ({ pkg }) => {
    const rows = pkg.authoredInstances.getByType(type)
    const changes = pkg.overlayInstances.getByType(type)
    return Result.map(requireEditable(pkg), (editable) => ({
      edit: EditablePackage.restoreInstanceRows(editable, {
        rows: [],
        removed: Array.from(rows.keys()),
        overlays: Array.from(changes, (change) => ({ ...change, overrides: new Map(), suppressed: false })),
      }),
      result: rows.size + changes.size,
    }))
  }
