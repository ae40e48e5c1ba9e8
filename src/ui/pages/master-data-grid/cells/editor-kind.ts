import { assertNever } from '#core/values/invariant.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** What beside the grid edits a value, or more of it than its cell. */
type CellPaneKind = 'action' | 'list' | 'inlineList' | 'inline' | 'localizedText' | 'timestamp'

type CellEditorKind = {
  /** What the cell itself takes. */
  readonly input: 'text' | 'choice' | 'none'
  readonly pane?: CellPaneKind
}

export function resolveCellEditorKind(type: PropertyType): CellEditorKind {
  switch (type.kind) {
    case 'primitive':
      if (type.primitiveType === 'timestamp') return { input: 'text', pane: 'timestamp' }
      return { input: type.primitiveType === 'bool' ? 'choice' : 'text' }
    case 'enum':
    case 'ref':
      return { input: 'choice' }
    case 'localizedString':
      return { input: 'text', pane: 'localizedText' }
    case 'list':
      return { input: 'none', pane: PropertyType.isInlineElementList(type) ? 'inlineList' : 'list' }
    case 'inline':
      return { input: 'none', pane: 'inline' }
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return { input: 'none', pane: 'action' }
    default:
      return assertNever(type)
  }
}
