import type { Hash } from 'node:crypto'
import { type BigIntStats, lstatSync, readdirSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { unlessGone } from './file-failure-kind.ts'
import { isIgnoredName } from './ignored-names.ts'
import { inSlices } from './in-slices.ts'
import { readRegularFile } from './regular-file.ts'

/** Entries that may still be looked at; shared by the trees of one project. */
type EntryBudget = { remaining: number }

export const projectEntryBudget = (): EntryBudget => ({ remaining: 200_000 })

export const MAX_FINGERPRINT_BYTES = 16 * 1024 * 1024

export type TreeEntry = {
  readonly path: string
  /** With "/" on all systems. */
  readonly relativePath: string
  /** Of the entry itself, where it is a link. */
  readonly status: BigIntStats
}

type ProjectTree = {
  readonly path: string
  /** Stands for the path in the digest, so that moved trees have the same one. */
  readonly relativePath: string
  readonly budget: EntryBudget
}

/** Feeds a folder tree into the digest: what stands where, the bytes of files, and where links lead. */
export const hashProjectTree = (digest: Hash, tree: ProjectTree): Promise<void> =>
  inSlices(hashEntries(digest, treeEntries(tree)))

function* hashEntries(digest: Hash, entries: Iterable<TreeEntry>): Generator<undefined, void> {
  for (const entry of entries) {
    hashTreeEntry(digest, entry)
    yield
  }
}

/** The entry at the path, if there is one, and all below it; each folder before what it holds. */
export function* treeEntries({ path, relativePath, budget }: ProjectTree): Generator<TreeEntry> {
  budget.remaining -= 1
  if (budget.remaining < 0) throw new Error(`The project folder holds too many files: ${path}`)
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false })
  if (status === undefined) return
  yield { path, relativePath, status }
  if (!status.isDirectory()) return
  for (const name of namesInTree(path)) {
    yield* treeEntries({ path: join(path, name), relativePath: `${relativePath}/${name}`, budget })
  }
}

/** Of what counts in a project folder; nothing for a folder that is gone. */
export const namesInTree = (folder: string): readonly string[] =>
  (unlessGone(() => readdirSync(folder)) ?? []).filter((name) => !isIgnoredName(name)).sort(compareIdentifierOrdinal)

/** What vanished since it was listed adds nothing, and neither do pipes and devices. */
function hashTreeEntry(digest: Hash, { path, relativePath, status }: TreeEntry): void {
  if (status.isDirectory()) {
    digest.update(`d\0${relativePath}\0`)
  } else if (status.isSymbolicLink()) {
    const target = unlessGone(() => readlinkSync(path))
    if (target !== undefined) digest.update(`l\0${relativePath}\0${target}\0`)
  } else if (status.isFile()) {
    const file = unlessGone(() => readRegularFile(path, MAX_FINGERPRINT_BYTES))
    if (file?.kind === 'success') {
      const { bytes } = file.value
      digest.update(`f\0${relativePath}\0${bytes.length}\0`).update(bytes)
    } else if (file?.error === 'tooLarge') {
      throw new Error(`Project file exceeds fingerprint size limit: ${path}`)
    }
  }
}
