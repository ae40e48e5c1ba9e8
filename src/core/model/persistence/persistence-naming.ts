import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { isReservedFileNameChar, validateFileName } from '#core/values/names/file-name.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Longest name, in UTF-8 bytes, that a save creates; file systems take 255, and some tools append to a name. */
export const MAX_FILE_NAME_BYTES = 240

/** Combining marks tell words of some scripts apart, so they count as letters. */
const SYMBOL = /[^\p{L}\p{M}\p{N}_]/gu
const OWNER_PREFIX = 'p-'

/** Lower-case letters, digits and "_", with a hyphen for each other character. */
export const toSafeFileName = (text: string): string => text.toLowerCase().replace(SYMBOL, '-')

/** Names the folder of a package; empty when the id holds nothing to name one after. */
export const packageFileStem = (id: PackageId): string => (id.replace(SYMBOL, '') === '' ? '' : toSafeFileName(id))

/** The file to which a package's deploy template is exported; `stem` is that of the package. */
export const deployTemplateFileName = (stem: string): string => `${stem}.yaml`

/** Keeps the id readable and can be read back into it; a name that ends in a dot loses the dot on Windows. */
export function instanceOwnerDirectoryName(packageId: PackageId): string {
  const characters = Array.from(packageId, (character, index) => {
    const isTrailingDot = character === '.' && index === packageId.length - 1
    const isEscaped = character === '~' || isTrailingDot || isReservedFileNameChar(character)
    return isEscaped ? `~${character.charCodeAt(0).toString(16)}~` : character
  })
  return OWNER_PREFIX + characters.join('')
}

/** The two folders, one in the other, that hold a package's rows of a type. */
export const instanceTypePath = ({ packageId, domainTypeId }: PackageTypeKey): readonly [string, string] => [
  instanceOwnerDirectoryName(packageId),
  domainTypeId,
]

type InstanceTypePathRefusal = 'invalidOwnerDirectory' | 'invalidTypeDirectory'

export function parseInstanceTypePath(
  ownerFolderName: string,
  typeFolderName: string,
): Result<PackageTypeKey, InstanceTypePathRefusal> {
  const escapedId = ownerFolderName.startsWith(OWNER_PREFIX) ? ownerFolderName.slice(OWNER_PREFIX.length) : ''
  const packageId = PackageId.create(
    escapedId.replace(/~([0-9a-f]+)~/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16))),
  )
  if (packageId.kind === 'failure') return Result.failure('invalidOwnerDirectory')
  const domainTypeId = DomainTypeId.create(typeFolderName)
  if (domainTypeId.kind === 'failure') return Result.failure('invalidTypeDirectory')
  // Two spellings of one owner would be two folders for the same rows.
  if (instanceOwnerDirectoryName(packageId.value) !== ownerFolderName) return Result.failure('invalidOwnerDirectory')
  return Result.success({ packageId: packageId.value, domainTypeId: domainTypeId.value })
}

export type PackageFileNameRefusal =
  { readonly kind: 'noFileNameCharacters' } | { readonly kind: 'nameTooLong'; readonly name: string }

type PackageDirectoryNameRefusal =
  | PackageFileNameRefusal
  /** Some system keeps the name for itself. */
  | { readonly kind: 'reservedName'; readonly name: string }

/** The folder of a package, when every name that is made from its id can be one. */
export function packageDirectoryNameOf(id: PackageId): Result<string, PackageDirectoryNameRefusal> {
  const stem = packageFileStem(id)
  if (stem === '') return Result.failure({ kind: 'noFileNameCharacters' })
  if (validateFileName(stem).kind === 'failure') return Result.failure({ kind: 'reservedName', name: stem })
  const longest = [deployTemplateFileName(stem), instanceOwnerDirectoryName(id)].reduce(
    (current, name) => (byteLength(name) > byteLength(current) ? name : current),
    stem,
  )
  return byteLength(longest) > MAX_FILE_NAME_BYTES
    ? Result.failure({ kind: 'nameTooLong', name: longest })
    : Result.success(stem)
}

const byteLength = (text: string): number => new TextEncoder().encode(text).length
