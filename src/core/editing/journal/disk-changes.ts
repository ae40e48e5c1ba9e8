import { rebaseTransform } from '#core/editing/action-transforms/rebase-transform.ts'
import { changedFields } from '#core/editing/resources/edited-fields.ts'
import { storedResource } from '#core/editing/resources/resource-commands.ts'
import type { Language } from '#core/messages/language.ts'
import { ActionTransform, ActionTransformCollection } from '#core/model/action-transforms/action-transform.ts'
import { AuthoredInstanceCollection, OverlayInstanceCollection } from '#core/model/instances/instance-collections.ts'
import type { AuthoredDomainInstance, InstanceValues } from '#core/model/instances/instance-records.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import { renamePackageId } from '#core/model/packages/package-rename.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { type PackageIdRename, packageIdAfter } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { withRenames } from './disk-renames.ts'
import { withRowIdsOf } from './disk-row-ids.ts'
import { inTypesOf } from './disk-types.ts'

/** A row of a package, or what it changes in a row of another one, in one form for both. */
type RowOnDisk = {
  readonly type: PackageTypeKey
  readonly id: DomainTypeInstanceId
  readonly values: InstanceValues
  readonly suppressed: boolean
  /**
   * There for a row that the package writes whole: its id, unless that follows from its values. What a package changes in
   * a row of others is gone once it is nothing.
   */
  readonly ownId?: DomainTypeInstanceId | 'keyed'
}

type RowChange = { readonly row: RowOnDisk; readonly propertyId?: PropertyId }

const METADATA = ['name', 'version'] as const

/** A package was given another name or version. */
type MetadataChange = { readonly member: (typeof METADATA)[number]; readonly onDisk: string }

/** What changed on disk: a value, a row as a whole, the package's name or version, or something else in it. */
export type DiskChange = InPackage & (RowChange | { readonly row?: never; readonly metadata?: MetadataChange })

type InPackage = {
  readonly packageId: PackageId
  /** There when the project does not have the package at all. */
  readonly missingPackage?: MissingPackage
}

/** Whether the package is missing since an edit, or has only come on disk. */
export type MissingPackage = 'deleted' | 'new'

/** Changes of the disk that the project does not show under the edits that were made again. */
export type ChangesUnderEdits<Change> = {
  /** An edit wrote over them. */
  readonly masked: readonly Change[]
  /** They are there, in rows that an edit takes away. */
  readonly hidden: readonly Change[]
}

type ThreeStates = {
  /** Before the first unsaved edit. */
  readonly base: Project
  readonly disk: Project
  readonly merged: Project
  /** Packages that got other ids between `disk` and `merged`. */
  readonly renames?: readonly PackageIdRename[]
  /** In which texts are meant that have no language. */
  readonly language?: Language
}

type RowStates = {
  /** Names the changes. */
  readonly named: RowOnDisk
  readonly row: StoredRowState
  readonly diskRow: StoredRowState
  readonly baseRow: StoredRowState
}

type StoredRowState = Pick<RowOnDisk, 'values' | 'suppressed' | 'ownId'>

const ABSENT: StoredRowState = { values: new Map(), suppressed: false }

export function diskChangesUnderEdits({
  base,
  disk,
  merged,
  renames = [],
  language = 'en',
}: ThreeStates): ChangesUnderEdits<DiskChange> {
  const masked: DiskChange[] = []
  const hidden: DiskChange[] = []
  // What names a row follows it to its new id, and values follow their property into its type: no changes of their own.
  const [baseRows, diskRows] = [base, disk].map((project) =>
    inTypesOf(merged, withRowIdsOf(merged, withRenames(project, renames)), language),
  )
  for (const diskPackage of disk) {
    const basePackage = base.getPackage(diskPackage.id)
    const mergedId = packageIdAfter(renames, diskPackage.id)
    const mergedPackage = merged.getPackage(mergedId)
    const isStored = PackageSource.isPersistedInProjectDirectory(diskPackage.source)
    if (!isStored || diskPackage === basePackage || diskPackage === mergedPackage) continue
    if (basePackage === undefined && mergedPackage === undefined) {
      masked.push({ packageId: diskPackage.id, missingPackage: 'new' })
      continue
    }
    // What was deleted keeps the names that the disk has for it.
    const applied = mergedPackage === undefined ? [] : renames
    const states = {
      base: basePackage && renamedAs(basePackage, applied),
      disk: renamedAs(diskPackage, applied),
      merged: mergedPackage,
    }
    const place: InPackage = {
      packageId: states.disk.id,
      ...(mergedPackage === undefined && { missingPackage: 'deleted' }),
    }
    // As the package itself sees the type: a key that another package gives it decides no ids here.
    const isKeyed = (type: PackageTypeKey) => {
      const view = writerViewsOf(disk, type).resolutionOf(diskPackage.id)
      return view.kind === 'resolved' && view.resolution.resolved.identity.compositeKey !== undefined
    }
    const diskUnderIds = mergedPackage && diskRows?.getPackage(mergedId)
    const rows = diskUnderIds
      ? { base: baseRows?.getPackage(mergedId), disk: diskUnderIds, merged: mergedPackage }
      : states
    for (const changes of rowChangesOf(rows, states, isKeyed)) {
      masked.push(...changes.masked.map((change) => ({ ...place, ...change })))
      hidden.push(...changes.hidden.map((change) => ({ ...place, ...change })))
    }
    masked.push(...lostMetadata(states).map((metadata) => ({ ...place, metadata })))
    if (losesOtherContent(states)) masked.push(place)
  }
  return { masked, hidden }
}

type PackageStates = {
  readonly base: Package | undefined
  readonly disk: Package
  readonly merged: Package | undefined
}

type IsKeyed = (type: PackageTypeKey) => boolean

/** `stored` has the ids that the rows really have in each revision. */
function* rowChangesOf(
  { base, disk, merged }: PackageStates,
  stored: PackageStates,
  isKeyed: IsKeyed,
): Iterable<ChangesUnderEdits<RowChange>> {
  const idIn = (pkg: Package | undefined) => (row: AuthoredDomainInstance) =>
    pkg?.authoredInstances.get(row.rowKey)?.id ?? row.id
  const mergedRows = storedRows(isKeyed, idIn(merged), merged, disk)
  const diskRows = storedRows(isKeyed, idIn(stored.disk), disk, merged)
  const changed = new Map([...mergedRows, ...diskRows])
  const baseRows = changed.size === 0 ? changed : storedRows(isKeyed, idIn(stored.base), base)
  for (const [key, named] of changed) {
    const row = mergedRows.get(key) ?? ABSENT
    const diskRow = diskRows.get(key) ?? ABSENT
    const isSame = row.values === diskRow.values && row.suppressed === diskRow.suppressed && row.ownId === diskRow.ownId
    if (isSame) continue
    yield rowChangesUnderEdits({ named, row, diskRow, baseRow: baseRows.get(key) ?? ABSENT })
  }
}

function rowChangesUnderEdits({ named, row, diskRow, baseRow }: RowStates): ChangesUnderEdits<RowChange> {
  const masked: RowChange[] = []
  const hidden: RowChange[] = []
  if (row.suppressed !== diskRow.suppressed && baseRow.suppressed !== diskRow.suppressed) masked.push({ row: named })
  const isTakenAway = row.suppressed && !diskRow.suppressed
  for (const propertyId of new Set([...row.values.keys(), ...diskRow.values.keys()])) {
    const onDisk = diskRow.values.get(propertyId)
    if (StaticValue.equals(baseRow.values.get(propertyId), onDisk)) continue
    if (!StaticValue.equals(row.values.get(propertyId), onDisk)) masked.push({ row: named, propertyId })
    else if (isTakenAway) hidden.push({ row: named, propertyId })
  }
  // Whether it has come or gone is mostly told by its values.
  const isOther = row.ownId !== diskRow.ownId && baseRow.ownId !== diskRow.ownId
  if (isOther && masked.length === 0) masked.push({ row: named })
  return { masked, hidden }
}

/** Without those that the other revision of the package has as well. By a key that stays when a row gets another id. */
function storedRows(
  isKeyed: IsKeyed,
  idOf: (row: AuthoredDomainInstance) => DomainTypeInstanceId,
  pkg: Package | undefined,
  other?: Package,
): ReadonlyMap<string, RowOnDisk> {
  const shared = new Set<object>([...(other?.authoredInstances ?? []), ...(other?.overlayInstances ?? [])])
  const rows = new Map<string, RowOnDisk>()
  for (const row of pkg?.authoredInstances ?? []) {
    const { type, rowKey, values } = row
    if (shared.has(row)) continue
    const id = idOf(row)
    rows.set(`authored:${rowKey}`, { type, id, ownId: isKeyed(type) ? 'keyed' : id, values, suppressed: false })
  }
  for (const row of pkg?.overlayInstances ?? []) {
    if (shared.has(row)) continue
    const { type, sourceInstanceId, overrides, suppressed } = row
    const key = JSON.stringify([type.packageId, type.domainTypeId, sourceInstanceId])
    rows.set(`overlay:${key}`, { type, id: sourceInstanceId, values: overrides, suppressed })
  }
  return rows
}

const renamedAs = (pkg: Package, renames: readonly PackageIdRename[]): Package =>
  renames.reduce(
    (current, { oldId, newId }) => Result.valueOrUndefined(renamePackageId(current, oldId, newId)) ?? current,
    pkg,
  )

/** Nothing of a deleted package: that one is told as a whole. */
const lostMetadata = ({ base, disk, merged }: PackageStates): readonly MetadataChange[] =>
  METADATA.filter((member) => merged && losesChange(base?.[member], disk[member], merged[member])).map((member) => ({
    member,
    onDisk: disk[member],
  }))

function losesOtherContent({ base, disk, merged }: PackageStates): boolean {
  if (disk.structure === base?.structure || disk.structure === merged?.structure) return false
  if (losesResourceChange({ base, disk, merged }) || losesTransformChange({ base, disk, merged })) return true
  const toldBefore = merged && { name: merged.name, version: merged.version }
  const [before, onDisk, now] = [base, disk, merged].map(
    (pkg) => pkg && { ...packageToSnapshotDto(withoutListed(pkg)), ...toldBefore },
  )
  return losesChange(before, onDisk, now)
}

/** Without what is compared by itself. */
const withoutListed = (pkg: Package): Package =>
  pkg.withFields({
    authoredInstances: AuthoredInstanceCollection.empty(),
    overlayInstances: OverlayInstanceCollection.empty(),
    masterDataResources: MasterDataResourceCollection.empty(),
    userDataResources: UserDataResourceCollection.empty(),
    actionTransforms: ActionTransformCollection.empty(),
  })

function losesResourceChange({ base, disk, merged }: PackageStates): boolean {
  const named = [...(base?.iterateResources() ?? []), ...disk.iterateResources()]
  return named.some((resource) => {
    const [before, onDisk, now] = [base, disk, merged].map((pkg) => pkg && storedResource(pkg, resource))
    if (before === onDisk || onDisk === now) return false
    if (onDisk === undefined) return true
    // Of a resource that is new on disk, everything has changed there.
    const changed = before && new Set(changedFields({ base: before, edited: onDisk }))
    if (now === undefined) return changed?.size !== 0
    return changedFields({ base: onDisk, edited: now }).some((field) => changed?.has(field) !== false)
  })
}

/** A change of the disk is there when making it again changes nothing. */
function losesTransformChange({ base, disk, merged }: PackageStates): boolean {
  const ids = new Set([base, disk].flatMap((pkg) => pkg?.actionTransforms.toArray().map(({ id }) => id) ?? []))
  return Array.from(ids).some((id) => {
    const [before, onDisk, now] = [base, disk, merged].map((pkg) => pkg?.actionTransforms.get(id))
    if (before === onDisk || onDisk === now) return false
    if (before === undefined || onDisk === undefined || now === undefined) return !isSameTransform(onDisk, now)
    return !isSameTransform(rebaseTransform({ base: before, edited: onDisk }, now), now)
  })
}

const isSameTransform = (a: ActionTransform | undefined, b: ActionTransform | undefined): boolean =>
  isSame(a && ActionTransform.toSnapshotDto(a), b && ActionTransform.toSnapshotDto(b))

/** Looks member by member, so that an edit beside a change of the disk does not count. */
function losesChange(before: unknown, onDisk: unknown, now: unknown): boolean {
  if (isSame(before, onDisk) || isSame(onDisk, now)) return false
  // What was not there before had no members.
  const [membersBefore, membersOnDisk, membersNow] = [before ?? {}, onDisk, now].map(membersOf)
  if (!membersBefore || !membersOnDisk || !membersNow) return true
  const names = new Set([...membersBefore.keys(), ...membersOnDisk.keys()])
  return Array.from(names).some((name) =>
    losesChange(membersBefore.get(name), membersOnDisk.get(name), membersNow.get(name)),
  )
}

const isSame = (a: unknown, b: unknown): boolean =>
  DomainFingerprint.canonicalize(a) === DomainFingerprint.canonicalize(b)

/** Of a list of texts, or of records that have ids of their own, the texts or the records by id. */
function membersOf(value: unknown): ReadonlyMap<unknown, unknown> | undefined {
  if (isPlainObject(value)) return new Map(Object.entries(value))
  if (!Array.isArray(value)) return undefined
  const byId = new Map(value.map((item: unknown) => [recordId(item), item]))
  return byId.size === value.length && !byId.has(undefined) ? byId : undefined
}

function recordId(record: unknown): unknown {
  if (typeof record === 'string') return record
  return isPlainObject(record) ? (record.id ?? record.packageId ?? record.outputFileName) : undefined
}

/** A change in the words that the user knows. Without a row or metadata it is something else in the package. */
export type NamedDiskChange = {
  readonly package: PackageRef
  readonly missingPackage?: MissingPackage
  readonly row?: { readonly typeName: string; readonly rowId: string; readonly propertyName?: string }
  readonly metadata?: MetadataChange
}

/** Packages that the project no longer has are named as the disk has them. */
export const namedDiskChanges = (
  project: Project,
  changes: readonly DiskChange[],
  disk: Project = project,
): readonly NamedDiskChange[] =>
  changes.flatMap((change): readonly NamedDiskChange[] => {
    const holder = [project, disk].find(({ packages }) => packages.has(change.packageId))
    if (holder === undefined) return []
    const { packageId, missingPackage } = change
    const named = { package: holder.packageRef(packageId), ...(missingPackage && { missingPackage }) }
    if (change.row !== undefined) return [{ ...named, row: namedRow(holder, change) }]
    const { metadata } = change
    return [{ ...named, ...(metadata && { metadata }) }]
  })

function namedRow(
  project: Project,
  { packageId, row: { type, id }, propertyId }: { readonly packageId: PackageId } & RowChange,
): NonNullable<NamedDiskChange['row']> {
  const views = writerViewsOf(project, type)
  const view = views.resolutionOf(packageId)
  const typeName = view.kind === 'resolved' ? view.definitionDomainType.name : type.domainTypeId
  if (propertyId === undefined) return { typeName, rowId: id }
  return { typeName, rowId: id, propertyName: views.declaredProperty([packageId], propertyId)?.name ?? propertyId }
}
