import type { AssetWarning } from '#codegen/emit/unity-assets/asset-plan.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { FindingText } from '#core/messages/findings/wording-table.ts'
import { assertNever } from '#core/values/invariant.ts'
import { warningWords } from './warning-words.ts'

/** What is missing among the assets of a type. */
export function wordAssetWarning(warning: AssetWarning, names: FindingNames): FindingText {
  const word = warningWords(names)
  switch (warning.kind) {
    case 'overlayOnOwnRow':
    case 'overlayTargetsMissingRow':
    case 'overlayOnSuppressedRow': {
      const params = { package: names.package({ packageId: warning.overlayPackageId }), row: warning.rowId }
      if (warning.kind === 'overlayOnOwnRow') return word('changeOfOwnRow', 'changeRowItself', params)
      return word(
        warning.kind === 'overlayTargetsMissingRow' ? 'changeWithoutRow' : 'changeOfHiddenRow',
        'deleteChanges',
        params,
      )
    }
    case 'sourceUnresolved':
      return word('extensionIgnored', 'rightExtension')
    case 'elementSkipped':
      return word('elementWithoutAsset', 'giveOwnKeys', { list: warning.listName, row: warning.hostRowId })
    case 'elementIndexUnsupported':
      return word('elementPlaceUnknown', 'referToOneParent')
    case 'elementEntriesSkipped':
      return word('elementPlaceUnknown', 'referToOneParent', { context: 'rows', rows: warning.rowIds })
    default:
      return assertNever(warning)
  }
}
