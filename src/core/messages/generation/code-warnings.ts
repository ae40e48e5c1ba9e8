import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { FindingText } from '#core/messages/findings/wording-table.ts'
import type { CodeWarning } from '#core/validation/generated-code/code-warnings.ts'
import { wordBinderWarning } from './binder-warnings.ts'
import { warningWords } from './warning-words.ts'

/** What the game gets otherwise than its team may expect. */
export function wordCodeWarning(warning: CodeWarning, names: FindingNames): FindingText {
  const word = warningWords(names)
  switch (warning.kind) {
    case 'elementSkipped':
      return word('elementWithoutAsset', 'giveOwnKeys', { list: warning.listName, row: warning.hostRowId })
    case 'elementIndexUnsupported':
      return word('elementPlaceUnknown', 'referToOneParent')
    case 'elementEntriesSkipped':
      return word('elementPlaceUnknown', 'referToOneParent', { context: 'rows', rows: warning.rowIds })
    case 'componentLeftOut':
      return word(warning.className === undefined ? 'componentLeftOut' : 'itemLeftOut', 'correctOthers', {
        item: warning.className,
      })
    case 'codeTemplateSkipped':
      return word('templateSkipped', 'endWithCs', { file: warning.fileName })
    default:
      return wordBinderWarning(warning, names)
  }
}
