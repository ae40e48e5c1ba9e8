import { memo } from 'react'
import type { HeldPropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { QuietInput } from '#ui/kit/fields/quiet-field.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { ReadOnlyRow } from './read-only-row.tsx'
import type { PropertyTableContext } from './table-context.ts'

type InheritedRowProps = {
  context: PropertyTableContext
  held: HeldPropertyView
  targetName: string | undefined
  isCurrent: boolean
  isSelected: boolean
}

/** Only the name can be changed, and only for this type. */
export const InheritedRow = memo(function InheritedRow({
  context,
  held,
  targetName,
  isCurrent,
  isSelected,
}: InheritedRowProps) {
  const { property } = held
  const canBeRenamed = context.isEditable && !context.isSimple && property.id !== RESERVED_ID
  return (
    <ReadOnlyRow
      context={context}
      property={property}
      targetName={targetName}
      isSelected={isSelected}
      name={canBeRenamed ? <LocalName context={context} held={held} tabIndex={isCurrent ? 0 : -1} /> : undefined}
    />
  )
})

type LocalNameProps = { context: PropertyTableContext; held: HeldPropertyView; tabIndex: number }

function LocalName({ context: { t, renameInherited }, held: { property, alias }, tabIndex }: LocalNameProps) {
  const sourceName = alias?.kind === 'applied' ? alias.sourcePropertyName : property.name
  const label = t('pages:domainTypeEditor.localName', { name: sourceName })
  const { refusal, drop, fieldProps } = useDraftField({
    value: property.name,
    commit: (text) => renameInherited(property, text),
  })
  useUnfinishedEntry({ label: `${label}: ${fieldProps.value}`, isUnfinished: refusal !== undefined, discard: drop })
  return (
    <QuietInput
      {...fieldProps}
      aria-label={label}
      placeholder={sourceName}
      data-cell="name"
      className="text-foreground"
      tabIndex={tabIndex}
      refusal={refusal}
      testId={`inherited-name-${sourceName}`}
    />
  )
}
