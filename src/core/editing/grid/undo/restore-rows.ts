import { admitWholeRowWrite } from '#core/editing/grid/admission/admit-row-write.ts'
import { takenIdError } from '#core/editing/grid/admission/free-ids.ts'
import { takenIdsOfMoves } from '#core/editing/grid/admission/move-refusals.ts'
import { noticesOfRowsEdit } from '#core/editing/grid/admission/removal-notices.ts'
import type { RowWriteEntry } from '#core/editing/grid/admission/row-write-entry.ts'
import type { InstanceRowsChange, RestoredInstanceRows } from '#core/editing/grid/grid-payload.ts'
import {
  type AuthoredDomainInstance,
  type AuthoredValueRowKey,
  InstanceValues,
  type OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import {
  EditablePackage,
  editablePackageFromPackage,
  overlayOf,
  type RestoredRows,
} from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type RowMove, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import type { OverlayRowTarget } from '#core/rows/identity/row-key.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { recordInstanceRowsChange, renamedRowsOf } from './rows-change.ts'

/** "redo" takes back what an undo has changed. */
export type RestoreDirection = 'undo' | 'redo'

type Restore = {
  readonly pkg: Package
  readonly project: Project
  readonly change: InstanceRowsChange
  readonly direction: RestoreDirection
}

/** Takes a change of rows back, as far as its cells and rows still hold what it left there. */
export function restoreInstanceRowsInPackage({
  pkg,
  project,
  change,
  direction,
}: Restore): Result<RestoredInstanceRows, ApplicationError> {
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') return editable
  const plan = planInstanceRowsRestore(project, pkg, change)
  const revision = EditablePackage.restoreInstanceRows(editable.value, plan)
  const edited = project.withUpdatedPackage(revision)
  if (edited.kind === 'failure') return Result.failure(toApplicationError(edited.error))
  const taken = takenIdsOfMoves(edited.value, pkg.id, plan.renames)
  const renames = plan.renames.filter(({ rowKey }) => !taken.has(rowKey))
  const write = admitWholeRowWrite({
    packageId: pkg.id,
    before: project,
    edited: edited.value,
    entries: plan.entries,
    renames,
    staying: change.danglingHolders,
  })
  return Result.map(write, ({ project: after, moves }): RestoredInstanceRows => {
    const { judgedAgainstHostRows } = change
    const made = recordInstanceRowsChange({
      before: pkg,
      after: requirePackage(after, pkg.id).pkg,
      moves,
      judgedAgainstHostRows,
    })
    const takeBack = direction === 'undo' ? 'redo' : 'undo'
    return {
      project: after,
      change: made,
      renamedRows: renamedRowsOf(made),
      notices: noticesOfRowsEdit({ before: project, after, change: made, moves, takeBack }),
      keptCount: plan.keptCount + taken.size,
    }
  })
}

/** The same as a command of the package: the journal runs it again. */
export const restoreRows =
  (
    request: Pick<Restore, 'change' | 'direction'>,
  ): PackageCommand<Omit<RestoredInstanceRows, 'project'>, ApplicationError> =>
  ({ project, pkg }) =>
    Result.map(restoreInstanceRowsInPackage({ project, pkg, ...request }), ({ project: restored, ...result }) => ({
      project: restored,
      result,
    }))

/** A part of the plan, and how much of the change stays because somebody has changed it since. */
type Share<Planned> = { readonly planned: Planned; readonly entries: readonly RowWriteEntry[]; readonly kept: number }

type RestorePlan = RestoredRows & {
  readonly renames: readonly RowMove[]
  readonly entries: readonly RowWriteEntry[]
  readonly keptCount: number
}

function planInstanceRowsRestore(project: Project, pkg: Package, change: InstanceRowsChange): RestorePlan {
  const removed = rowsToRemove(pkg, change)
  const broughtBack = rowsToBringBack(project, pkg, change, removed.planned)
  const values = valuesToRestore(pkg, change)
  const renames = renamesToRestore(pkg, change)
  const overlays = overlaysToRestore(pkg, change)
  const shares = [removed, broughtBack, values, renames, overlays]
  return {
    rows: [...broughtBack.planned, ...values.planned],
    removed: removed.planned,
    overlays: overlays.planned,
    renames: renames.planned,
    entries: shares.flatMap(({ entries }) => entries),
    keptCount: shares.reduce((count, { kept }) => count + kept, 0),
  }
}

const rowEntry = ({ type, id, rowKey }: Pick<AuthoredDomainInstance, 'type' | 'id' | 'rowKey'>): RowWriteEntry => ({
  type,
  rowId: id,
  changes: 'row',
  rowKey,
})

function rowsToRemove({ authoredInstances }: Package, { created }: InstanceRowsChange): Share<AuthoredValueRowKey[]> {
  const present = created.filter(({ rowKey }) => authoredInstances.get(rowKey) !== undefined)
  const same = present.filter(({ id, rowKey, values }) => {
    const row = authoredInstances.get(rowKey)
    return row?.id === id && InstanceValues.equals(row.values, values)
  })
  return {
    planned: same.map(({ rowKey }) => rowKey),
    entries: same.map(rowEntry),
    kept: present.length - same.length,
  }
}

function rowsToBringBack(
  project: Project,
  pkg: Package,
  { deleted }: InstanceRowsChange,
  removed: readonly AuthoredValueRowKey[],
): Share<readonly AuthoredDomainInstance[]> {
  const leaving = new Set(removed)
  const errors = new Map<string, ReturnType<typeof takenIdError>>()
  const free = deleted.filter(({ type, id, rowKey }) => {
    const takenError = entryOf(errors, PackageTypeKey.toKeyString(type), () =>
      // What other packages change in a row of that id was meant for this one.
      takenIdError({ project, packageId: pkg.id, type, leaving, changesCount: false }),
    )
    return pkg.authoredInstances.get(rowKey) === undefined && takenError(id) === undefined
  })
  return { planned: free, entries: free.map(rowEntry), kept: deleted.length - free.length }
}

function valuesToRestore(pkg: Package, { values }: InstanceRowsChange): Share<readonly AuthoredDomainInstance[]> {
  const rows = new Map<AuthoredValueRowKey, AuthoredDomainInstance>()
  const entries: RowWriteEntry[] = []
  let kept = 0
  for (const { rowKey, ...cell } of values) {
    const row = rows.get(rowKey) ?? pkg.authoredInstances.get(rowKey)
    const restored = row && valuesBefore(row.values, cell)
    if (row === undefined || restored === undefined) {
      kept += 1
      continue
    }
    rows.set(rowKey, { ...row, values: restored })
    entries.push({ type: row.type, rowId: row.id, changes: 'value', rowKey, propertyId: cell.propertyId })
  }
  return { planned: [...rows.values()], entries, kept }
}

function renamesToRestore({ authoredInstances }: Package, { renames }: InstanceRowsChange): Share<readonly RowMove[]> {
  const back = renames.flatMap(({ type, rowKey, oldId, newId }): RowMove[] =>
    authoredInstances.get(rowKey)?.id === newId ? [{ type, rowKey, oldId: newId, newId: oldId }] : [],
  )
  return {
    planned: back,
    entries: back.map(({ type, newId: id, rowKey }) => rowEntry({ type, id, rowKey })),
    kept: renames.length - back.length,
  }
}

function overlaysToRestore(
  pkg: Package,
  { overrides, suppressions }: InstanceRowsChange,
): Share<readonly OverlayDomainInstance[]> {
  const overlays = new Map<string, OverlayDomainInstance>()
  const entries: RowWriteEntry[] = []
  let kept = 0
  const write = (overlay: OverlayDomainInstance): Pick<RowWriteEntry, 'type' | 'rowId'> => {
    const { type, sourceInstanceId: rowId } = overlay
    overlays.set(rowIdKey(type, rowId), overlay)
    return { type, rowId }
  }
  const present = ({ type, sourceInstanceId }: OverlayRowTarget): OverlayDomainInstance =>
    overlays.get(rowIdKey(type, sourceInstanceId)) ?? overlayOf(pkg, { type, sourceInstanceId })
  for (const { target, ...cell } of overrides) {
    const overlay = present(target)
    const restored = valuesBefore(overlay.overrides, cell)
    if (restored === undefined) kept += 1
    else entries.push({ ...write({ ...overlay, overrides: restored }), changes: 'value', propertyId: cell.propertyId })
  }
  for (const { target, after } of suppressions) {
    const overlay = present(target)
    if (overlay.suppressed === after) entries.push({ ...write({ ...overlay, suppressed: !after }), changes: 'row' })
  }
  return { planned: [...overlays.values()], entries, kept }
}

/** Nothing when the cell holds something else by now. */
function valuesBefore(
  values: InstanceValues,
  { propertyId, before, after }: Omit<InstanceRowsChange['values'][number], 'rowKey'>,
): InstanceValues | undefined {
  if (!StaticValue.equals(values.get(propertyId), after)) return undefined
  const restored = new Map(values)
  if (before === undefined) restored.delete(propertyId)
  else restored.set(propertyId, before)
  return restored
}
