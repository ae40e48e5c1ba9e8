import type { Translate } from '#core/messages/translator.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'

type AddedPackage = { readonly version: string; readonly source: PackageSource }

/** Where a package comes from, with its version; nothing for one of the project's own. */
export function packageOrigin(t: Translate, { version, source }: AddedPackage): string | undefined {
  if (source.kind === 'project') return undefined
  return source.kind === 'localFile'
    ? t('pages:packages.origin.localFile', { version, folder: sourceFolderName(source.path) })
    : t(`pages:packages.origin.${source.kind}`, { version })
}

/** Of the project that the package is from; its own folder is named like the package. */
function sourceFolderName(path: string): string {
  const names = path.split(/[\\/]/).filter((name) => name !== '' && name !== '..')
  return (names.at(-2) === 'packages' ? names.at(-3) : undefined) ?? names.at(-1) ?? path
}
