import { useParams } from 'react-router'
import type { Package } from '#core/model/packages/package.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { type ProjectPage, useProjectPage } from '#ui/shell/hooks/use-project-page.ts'

type PackagePage = ProjectPage & {
  readonly pkg: Package
  /** Else everything on the page can only be read and copied. */
  readonly isEditable: boolean
}

/** The package whose page is shown. Its pages are only drawn while the project has it. */
export function usePackagePage(): PackagePage {
  const page = useProjectPage()
  const { packageId } = useParams()
  const pkg = packageId === undefined ? undefined : page.project.getPackage(PackageId.trusted(packageId))
  if (pkg === undefined) {
    return invariantViolation('Invariant violation: a page of a package is drawn without that package')
  }
  return { ...page, pkg, isEditable: pkg.isEditable }
}
