import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { canonicalizeLocale } from '#core/values/types/locale.ts'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import { getUIProjectModel, type UIPackageModel } from '#ui/shell/stores/project-read-model.ts'
import { useProjectPage } from './use-project-page.ts'

type NamedPackage = Pick<UIPackageModel, 'id' | 'name' | 'isEditable' | 'display'>

/** Added packages bear a label in the user's language, where they have one; own ones the name that can be edited. */
function shownName({ name, isEditable, display }: NamedPackage, language: string): string {
  if (isEditable || display.isEmpty) return name
  const texts = Object.entries(display.texts).filter(([tag]) => canonicalizeLocale(tag)?.split('-')[0] === language)
  return computeLocalizedDisplayEntry(Object.fromEntries(texts), language)?.label ?? name
}

/** Undefined for a package that the project lacks. */
type PackageDisplayNameLookup = (packageId: string) => string | undefined

/** What the packages of the open project are called wherever the window names them. */
export function usePackageDisplayNameLookup(): PackageDisplayNameLookup {
  const { packages } = getUIProjectModel(useProjectPage().project)
  const { language } = useTranslation().i18n
  return useMemo(() => buildPackageDisplayNameLookup(packages, language), [packages, language])
}

export function buildPackageDisplayNameLookup(
  packages: readonly NamedPackage[],
  language: string,
): PackageDisplayNameLookup {
  const names = new Map<string, string>(packages.map((pkg) => [pkg.id, shownName(pkg, language)]))
  return (packageId) => names.get(packageId)
}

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
