import type { GridNotice, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { latePackageNames } from '#ui/shell/hooks/package-display-names.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

/** What an edit of rows broke elsewhere. */
export function noticeText(notice: GridNotice, type: string, [deleted, ...others]: readonly PlacedRow[]): LateText {
  switch (notice.kind) {
    case 'referencesLost': {
      const params = { type, count: notice.references.length }
      return deleted === undefined || others.length > 0
        ? (t) => t('pages:masterDataEditor.notice.referencesLost', params)
        : (t) => t('pages:masterDataEditor.notice.rowDeleted', { ...params, row: deleted.target.id })
    }
    case 'overlaysWithoutEffect': {
      const packages = packagesNow(new Set(notice.overlays.map(({ packageId }) => packageId)))
      return (t, words) => t('pages:masterDataEditor.notice.overlaysWithoutEffect', { packages: packages(t, words) })
    }
    case 'keysLeftBehind': {
      const { length: count } = notice.rows
      const holder = packagesNow([notice.packageId])
      return (t, words) => t('pages:masterDataEditor.notice.keysLeftBehind', { count, package: holder(t, words) })
    }
    default:
      return assertNever(notice)
  }
}

/** Those that the project still has. */
const packagesNow = (packageIds: Iterable<PackageId>): LateText =>
  latePackageNames(
    Array.from(packageIds).flatMap((packageId) => activeTab()?._project?.getPackage(packageId)?.toRef() ?? []),
  )
