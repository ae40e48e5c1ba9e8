import { diskChangesUnderEdits, type NamedDiskChange, namedDiskChanges } from '#core/editing/journal/disk-changes.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'

/** Where a change happened, whatever stands there now. */
export const placeOf = ({ package: { packageId }, row, metadata }: NamedDiskChange): string =>
  JSON.stringify([packageId, row, metadata?.member])

const looked = new WeakMap<readonly NamedDiskChange[], WeakMap<Project, readonly NamedDiskChange[]>>()

/**
 * Changes of others that lie hidden below unsaved edits by now: whoever takes such an edit back, or enters the same, has
 * nothing to decide any more.
 */
export function presentHiddenChanges(
  tab: Pick<TabSnapshot, 'folder' | 'editJournal' | '_project'>,
): readonly NamedDiskChange[] {
  const { folder, editJournal, _project: own } = tab
  const { hiddenChanges: found, hiddenSince } = folder
  if (found.length === 0 || hiddenSince === undefined || own === null) return found
  return cachedComputeWeakPair(looked, found, own, () => {
    const disk = editJournal[0]?.before ?? own
    const renames = editJournal.flatMap(({ rename }) => rename ?? [])
    const { masked, hidden } = diskChangesUnderEdits({ base: hiddenSince, disk, merged: own, renames })
    const present = namedDiskChanges(own, [...masked, ...hidden], disk)
    const places = new Set(present.map(placeOf))
    const foundPlaces = new Set(found.map(placeOf))
    // A row or package that has got another name since is told as before: it cannot be said which one it is now.
    const others = present.filter((change) => !foundPlaces.has(placeOf(change)))
    return found.filter((change) => places.has(placeOf(change)) || others.some((other) => isOfOneKind(change, other)))
  })
}

const isOfOneKind = (a: NamedDiskChange, b: NamedDiskChange): boolean =>
  a.row?.typeName === b.row?.typeName &&
  a.row?.propertyName === b.row?.propertyName &&
  a.metadata?.member === b.metadata?.member
