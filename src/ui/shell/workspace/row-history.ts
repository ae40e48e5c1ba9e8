import type { InstanceRowsChange, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import type { PackageIdRename } from '#core/model/project/edits/project-revisions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DanglingHolder } from '#core/rows/composition/id-changes/followed-package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** What one edit of rows changed. It holds no project, so that nothing keeps earlier ones in memory. */
export type RowStep = {
  readonly change: InstanceRowsChange
  /** Of the edit in the journal. */
  readonly dirtyVersion: number
  /** Where the rows stand that it created or deleted. */
  readonly places: readonly PlacedRow[]
}

/** The edits of one table of rows that can be taken back, and those that can be made again; the next one stands last. */
export type RowHistory = { readonly past: readonly RowStep[]; readonly future: readonly RowStep[] }

/** The rows of a type as one package edits them. */
export type EditedRowType = { readonly packageId: PackageId; readonly type: PackageTypeKey }

const MOST_STEPS = 100

const EMPTY: RowHistory = { past: [], future: [] }

export const RowHistory = {
  /** A new edit: what was taken back before cannot be made again. */
  withEdit: ({ past }: RowHistory, step: RowStep): RowHistory => ({
    past: [...past, step].slice(-MOST_STEPS),
    future: [],
  }),

  /** The last edit is taken back; `undo` is the edit that did so, when anything was left to take back. */
  withUndo: ({ past, future }: RowHistory, undo: RowStep | undefined): RowHistory => ({
    past: past.slice(0, -1),
    future: undo === undefined ? future : [...future, undo],
  }),

  withRedo: ({ past, future }: RowHistory, redo: RowStep | undefined): RowHistory => ({
    past: redo === undefined ? past : [...past, redo],
    future: future.slice(0, -1),
  }),
}

function withRenamedPackage(holder: DanglingHolder, { oldId, newId }: PackageIdRename): DanglingHolder {
  const idNow = (id: PackageId): PackageId => (id === oldId ? newId : id)
  const packageId = idNow(holder.packageId)
  return 'valueKey' in holder
    ? { ...holder, packageId }
    : { ...holder, packageId, type: { ...holder.type, packageId: idNow(holder.type.packageId) } }
}

/** By the text of what is edited. */
export type RowHistories = ReadonlyMap<string, EditedRowType & { readonly history: RowHistory }>

export const NO_ROW_HISTORIES: RowHistories = new Map()

const textOf = ({ packageId, type }: EditedRowType): string => `${packageId}/${PackageTypeKey.toKeyString(type)}`

export const RowHistories = {
  of: (histories: RowHistories, edited: EditedRowType): RowHistory => histories.get(textOf(edited))?.history ?? EMPTY,

  with: (histories: RowHistories, { packageId, type }: EditedRowType, history: RowHistory): RowHistories =>
    new Map(histories).set(textOf({ packageId, type }), { packageId, type, history }),

  /** Edits in the tables of a package cannot be taken back once it has another id. */
  withRenamedPackage(histories: RowHistories, rename: PackageIdRename): RowHistories {
    const renamed = ({ change, ...step }: RowStep): RowStep => ({
      ...step,
      change: {
        ...change,
        danglingHolders: change.danglingHolders.map((holder) => withRenamedPackage(holder, rename)),
      },
    })
    return new Map(
      Array.from(histories)
        .filter(([, edited]) => ![edited.packageId, edited.type.packageId].includes(rename.oldId))
        .map(([text, { history, ...edited }]) => [
          text,
          { ...edited, history: { past: history.past.map(renamed), future: history.future.map(renamed) } },
        ]),
    )
  },

  /** After edits were made again on other rows; those without a change are gone. */
  withChanges(histories: RowHistories, changes: ReadonlyMap<number, InstanceRowsChange | undefined>): RowHistories {
    if (changes.size === 0) return histories
    const remade = (steps: readonly RowStep[]): readonly RowStep[] =>
      steps.flatMap((step) => {
        if (!changes.has(step.dirtyVersion)) return [step]
        const change = changes.get(step.dirtyVersion)
        return change === undefined ? [] : [{ ...step, change }]
      })
    return new Map(
      Array.from(histories, ([text, { history, ...edited }]) => [
        text,
        { ...edited, history: { past: remade(history.past), future: remade(history.future) } },
      ]),
    )
  },
}
