import { type EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'

/** The project with a change in each package. Those that can only be read stay as they are. */
export const withChangedPackages = (
  project: Project,
  change: (own: EditablePackage, pkg: Package) => EditablePackage,
): Project =>
  Array.from(project).reduce((edited, pkg) => {
    const own = editablePackageFromPackage(pkg)
    if (own.kind === 'failure') return edited
    const changed = change(own.value, pkg)
    if (changed === own.value) return edited
    return Result.unwrapInvariant(edited.withReplacedPackage(changed), 'the project holds its packages')
  }, project)
