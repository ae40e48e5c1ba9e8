import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { unlessGone } from '#host/files/file-failure-kind.ts'
import { typeOfEntry } from '#host/files/guarded-file.ts'

type FoundFile = {
  /** Below the Unity project, with "/" between folders. */
  readonly path: string
  readonly name: string
  /** Nobody follows links: they can lead anywhere, also back. */
  readonly isLink: boolean
}

/** All files in a folder of a Unity project of which Unity takes notice. */
export function* filesBelow(root: string, folder: string): Generator<FoundFile, void, void> {
  const entries = unlessGone(() => readdirSync(join(root, folder), { withFileTypes: true })) ?? []
  for (const entry of entries.sort((a, b) => compareIdentifierOrdinal(a.name, b.name))) {
    const { name } = entry
    if (name.startsWith('.') || name.endsWith('~')) continue
    const path = `${folder}/${name}`
    const type = typeOfEntry(entry)
    if (type.isDirectory()) yield* filesBelow(root, path)
    else yield { path, name, isLink: type.isSymbolicLink() }
  }
}
