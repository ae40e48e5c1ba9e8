import { useMemo } from 'react'
import { buildPackageDisplayNameLookup, type PackageDisplayNameLookup } from '#core/messages/labels/package-names.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { getUIProjectModel } from '#ui/shell/stores/project-read-model.ts'
import { useProjectPage } from './use-project-page.ts'

/** What the packages of the open project are called wherever the window names them. */
export const usePackageDisplayNameLookup = (): PackageDisplayNameLookup =>
  usePackageDisplayNamesOf(useProjectPage().project)

/** The same for what is drawn beside the pages. */
export function usePackageDisplayNamesOf(project: Project): PackageDisplayNameLookup {
  const { packages } = getUIProjectModel(project)
  const language = useLanguage()
  return useMemo(() => buildPackageDisplayNameLookup(packages, language), [packages, language])
}

/** Several packages inside a sentence that is kept. */
export const latePackageNames =
  (packages: readonly PackageRef[]): LateText =>
  (t, { names }) =>
    NameList.formatPackages(
      t,
      packages.map((ref) => ({ packageId: ref.packageId, packageName: names.package(ref) })),
    )

/** Several packages inside a sentence. */
export function usePackageNameList(): (packages: readonly PackageRef[]) => string {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  return useMemo(
    () => (packages) =>
      NameList.formatPackages(
        t,
        packages.map(({ packageId, packageName }) => ({ packageId, packageName: nameOf(packageId) ?? packageName })),
      ),
    [t, nameOf],
  )
}
