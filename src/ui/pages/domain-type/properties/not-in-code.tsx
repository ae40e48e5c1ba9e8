import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { ExplainedMark } from '#ui/kit/status/explained-mark.tsx'
import type { PropertyTableContext } from './table-context.ts'

type NotInCodeProps = Pick<PropertyTableContext, 't'> & {
  property: PropertyView
  /** Why the value stays empty in the game, if it does. */
  reasons: readonly string[] | undefined
  tabIndex: number
}

/** Behind the binding to master data. Nothing has to be corrected: the game may not need the value. */
export function NotInCode({ t, property: { bindingHint, name }, reasons = [], tabIndex }: NotInCodeProps) {
  const [summary, ...details] = reasons
  if (summary === undefined || bindingHint !== 'masterData') return null
  return (
    <ExplainedMark
      summary={summary}
      details={details}
      focusProps={{ tabIndex }}
      testId={`not-in-code-${name}`}
      className="-mt-1 mx-[9px] block w-fit max-w-full truncate rounded-sm pb-1 text-muted text-xs"
    >
      {t('pages:propertyList.notInCode')}
    </ExplainedMark>
  )
}
