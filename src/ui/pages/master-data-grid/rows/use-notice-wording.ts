import type { GridNotice, PlacedRow } from '#core/editing/grid/grid-payload.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

export type WordNotice = (notice: GridNotice, deleted: readonly PlacedRow[]) => string

/** What an edit of rows broke elsewhere. */
export function useNoticeWording(typeName: string): WordNotice {
  const t = useTranslate()
  const nameList = usePackageNameList()
  return (notice, [deleted, ...others]) => {
    switch (notice.kind) {
      case 'referencesLost': {
        const params = { type: typeName, count: notice.references.length }
        return deleted === undefined || others.length > 0
          ? t('pages:masterDataEditor.notice.referencesLost', params)
          : t('pages:masterDataEditor.notice.rowDeleted', { ...params, row: deleted.target.id })
      }
      case 'overlaysWithoutEffect': {
        const packages = new Set(notice.overlays.map(({ packageId }) => packageId))
        return t('pages:masterDataEditor.notice.overlaysWithoutEffect', { packages: nameList(refsOf(packages)) })
      }
      case 'keysLeftBehind':
        return t('pages:masterDataEditor.notice.keysLeftBehind', {
          count: notice.rows.length,
          package: nameList(refsOf([notice.packageId])),
        })
      default:
        return assertNever(notice)
    }
  }
}

const refsOf = (packageIds: Iterable<PackageId>): readonly PackageRef[] =>
  Array.from(packageIds).flatMap((packageId) => activeTab()?._project?.getPackage(packageId)?.toRef() ?? [])
