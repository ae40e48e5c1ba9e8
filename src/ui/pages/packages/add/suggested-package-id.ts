import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import { PackageId } from '#core/values/names/identifiers.ts'

/** What a name without Latin letters gives. */
const FALLBACK = 'package'

/** A free package id made of a name: "season-pass" for "Season Pass", "season-pass-2" when that is taken. */
export function suggestedPackageId(name: string, takenIds: Iterable<PackageId>): string {
  const plainLetters = name.normalize('NFKD').replace(/[\p{M}'’]/gu, '')
  const base =
    plainLetters
      .toLowerCase()
      .match(/[a-z0-9]+/g)
      ?.join('-') ?? FALLBACK
  // Two ids can share a folder name, which a project does not take.
  const taken = new Set(Array.from(takenIds, packageFileStem))
  let candidate = base
  for (let number = 2; taken.has(packageFileStem(PackageId.trusted(candidate))); number += 1)
    candidate = `${base}-${number}`
  return candidate
}
