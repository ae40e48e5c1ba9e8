import type { GridNotice, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

export type WordNotice = (notice: GridNotice, deleted: readonly PlacedRow[]) => (t: Translate) => string

/** What an edit of rows broke elsewhere. */
export function useNoticeWording(typeName: string): WordNotice {
  const nameOf = usePackageDisplayNameLookup()
  const named = (packageIds: Iterable<PackageId>) =>
    Array.from(packageIds).flatMap((packageId) => {
      const ref = activeTab()?._project?.getPackage(packageId)?.toRef()
      return ref === undefined ? [] : [{ ...ref, packageName: nameOf(packageId) ?? ref.packageName }]
    })
  return (notice, [deleted, ...others]) => {
    switch (notice.kind) {
      case 'referencesLost': {
        const params = { type: typeName, count: notice.references.length }
        return deleted === undefined || others.length > 0
          ? (t) => t('pages:masterDataEditor.notice.referencesLost', params)
          : (t) => t('pages:masterDataEditor.notice.rowDeleted', { ...params, row: deleted.target.id })
      }
      case 'overlaysWithoutEffect': {
        const packages = named(new Set(notice.overlays.map(({ packageId }) => packageId)))
        return (t) =>
          t('pages:masterDataEditor.notice.overlaysWithoutEffect', { packages: NameList.formatPackages(t, packages) })
      }
      case 'keysLeftBehind': {
        const packages = named([notice.packageId])
        return (t) =>
          t('pages:masterDataEditor.notice.keysLeftBehind', {
            count: notice.rows.length,
            package: NameList.formatPackages(t, packages),
          })
      }
      default:
        return assertNever(notice)
    }
  }
}
