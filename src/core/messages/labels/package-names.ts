import { computeLocalizedDisplayEntry, textsInLanguage } from '#core/messages/localized-entry.ts'
import type { LocalizedDisplay } from '#core/values/types/localized-display.ts'

type NamedPackage = {
  readonly id: string
  readonly name: string
  readonly isEditable: boolean
  readonly display: LocalizedDisplay
}

/** Undefined for a package that the project lacks. */
export type PackageDisplayNameLookup = (packageId: string) => string | undefined

/** What the packages of a project are called wherever the window names them; copies of a folder also by their ids. */
export function buildPackageDisplayNameLookup(
  packages: Iterable<NamedPackage>,
  language: string,
): PackageDisplayNameLookup {
  const names = new Map<string, string>(Array.from(packages, (pkg) => [pkg.id, shownName(pkg, language)]))
  const sharing = Map.groupBy(names.keys(), (id) => names.get(id))
  const withId = (name: string, id: string) => (language === 'ja' ? `${name}（${id}）` : `${name} (${id})`)
  return function nameOf(packageId) {
    const name = names.get(packageId)
    const isShared = name !== undefined && name !== packageId && (sharing.get(name)?.length ?? 0) > 1
    return isShared ? withId(name, packageId) : name
  }
}

/** Added packages bear a label in the user's language, where they have one; own ones the name that can be edited. */
function shownName({ name, isEditable, display }: NamedPackage, language: string): string {
  if (isEditable || display.isEmpty) return name
  return computeLocalizedDisplayEntry(textsInLanguage(display.texts, language), language)?.label ?? name
}
