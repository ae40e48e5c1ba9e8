import {
  deployTemplateFileName,
  MAX_FILE_NAME_BYTES,
  type PackageFileNameRefusal,
  packageFileStem,
} from '#core/model/persistence/persistence-naming.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

export type TemplateFileName = { readonly kind: 'named'; readonly fileName: string } | PackageFileNameRefusal

/** The file that a package's template is exported to. */
export function resolveDeployTemplateFileName(packageId: PackageId): TemplateFileName {
  const stem = packageFileStem(packageId)
  if (stem === '') return { kind: 'noFileNameCharacters' }
  const fileName = deployTemplateFileName(stem)
  return new TextEncoder().encode(fileName).length > MAX_FILE_NAME_BYTES
    ? { kind: 'nameTooLong', name: fileName }
    : { kind: 'named', fileName }
}
