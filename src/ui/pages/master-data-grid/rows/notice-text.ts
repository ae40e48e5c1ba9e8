/*
 * Words what became of an edit, as functions that give their text only once they are called with a
 * translator. `noticeText` tells what broke elsewhere, and the others list rows that were deleted,
 * hidden, overwritten or added, with their ids shortened by the same `listedIds`. What is looked
 * up in the active tab, such as type names and the packages that still exist, is read when the
 * function is made, so a later change of tab does not alter it.
 */
import type { GridNotice, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import { joinSentences, NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { RowHolder } from '#core/rows/composition/id-changes/followed-package.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { latePackageNames } from '#ui/shell/hooks/package-display-names.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import type { MasterRow } from './display-order.ts'

/** What an edit of rows broke elsewhere. */
export function noticeText(notice: GridNotice, type: string, [deleted, ...others]: readonly PlacedRow[]): LateText {
  switch (notice.kind) {
    case 'referencesLost': {
      // A set, so that a row with two references to the lost one counts once: "Recipe first" given
      // twice leaves a count of 1.
      const holders = new Set(notice.references.map(holderName))
      const [holder, ...otherHolders] = holders
      const params = { type, count: holders.size }
      // `deleted` is undefined when the edit was no deletion. Then, and when several rows were
      // deleted, no single row can be named as the cause, so the text has only the type and the
      // count.
      if (deleted === undefined || others.length > 0) {
        return (t) => t('pages:masterDataEditor.notice.referencesLost', params)
      }
      const row = deleted.target.id
      // A lone holder is named; with two or more, their count stands in for the names.
      return otherHolders.length > 0
        ? (t) => t('pages:masterDataEditor.notice.rowDeleted', { ...params, row })
        : (t) => t('pages:masterDataEditor.notice.rowDeletedOneLeft', { type, row, holder })
    }
    case 'overlaysWithoutEffect': {
      // Several overlays of one package name it once.
      const packages = packagesNow(new Set(notice.overlays.map(({ packageId }) => packageId)))
      return (t, words) => t('pages:masterDataEditor.notice.overlaysWithoutEffect', { packages: packages(t, words) })
    }
    case 'keysLeftBehind': {
      const { length: count } = notice.rows
      const holder = packagesNow([notice.packageId])
      return (t, words) => t('pages:masterDataEditor.notice.keysLeftBehind', { count, package: holder(t, words) })
    }
    default:
      // A new kind of notice is a type error here until it has its own case.
      return assertNever(notice)
  }
}

/** With its type, as the deleted row is named. */
const holderName = ({ type, rowId }: RowHolder): string =>
  `${activeTab()?._project?.getPackage(type.packageId)?.domainTypes.get(type.domainTypeId)?.name ?? ''} ${rowId}`.trim()

const MOST_NAMED = 3

/** Names the rows that were taken away: a package deletes its own and hides those of others. */
export const removedRowsText =
  (rows: readonly MasterRow[]): LateText =>
  (t) => {
    // `groupBy` has no entry for a group without rows, hence the empty defaults. Of three rows
    // with one from another package, two are listed as deleted and one as hidden.
    const { deleted = [], hidden = [] } = Object.groupBy(rows, ({ row }) =>
      row.origin === 'local' ? 'deleted' : 'hidden',
    )
    const listOf = (named: readonly MasterRow[]) =>
      listedIds(
        t,
        named.map(({ id }) => id),
      )
    // Both sentences appear when the selection mixed own rows with those of others; a group
    // without rows adds none.
    return joinSentences(t, [
      ...(deleted.length > 0 ? [t('pages:masterDataEditor.notice.deleted', { rows: listOf(deleted) })] : []),
      ...(hidden.length > 0 ? [t('pages:masterDataEditor.notice.hidden', { rows: listOf(hidden) })] : []),
    ])
  }

/**
 * A table that was pasted by the ids of its rows may have written far from where it was put. A row that it calls by
 * another name than before comes beside the old one.
 */
export const pastedRowsText =
  (overwritten: readonly string[], added: readonly PlacedRow[]): LateText =>
  (t, words) =>
    joinSentences(t, [
      ...(overwritten.length > 0
        ? [t('pages:masterDataEditor.notice.overwritten', { rows: listedIds(t, overwritten) })]
        : []),
      ...(added.length > 0 ? [addedRowsText(added)(t, words)] : []),
    ])

export const addedRowsText =
  (added: readonly PlacedRow[]): LateText =>
  (t) => {
    const rows = listedIds(
      t,
      added.map(({ target }) => target.id),
    )
    // The count takes in all added rows, also those that the shortened list leaves unnamed.
    return t('pages:masterDataEditor.notice.added', { count: added.length, rows })
  }

const listedIds = (t: Translate, names: readonly string[]): string => NameList.formatCapped(t, names, MOST_NAMED)

/** Those that the project still has. */
const packagesNow = (packageIds: Iterable<PackageId>): LateText =>
  latePackageNames(
    Array.from(packageIds).flatMap((packageId) => activeTab()?._project?.getPackage(packageId)?.toRef() ?? []),
  )
