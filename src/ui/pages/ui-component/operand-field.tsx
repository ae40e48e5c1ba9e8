import { useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { FieldTarget } from '#core/contract/app-routes.ts'
import { type ConditionLine, type ValueLine, withOperand } from '#core/editing/ui-components/condition-changes.ts'
import type { RowPicks } from '#core/editing/ui-components/source-changes.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { UiCondition } from '#core/model/ui-components/condition.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import type { UiComponentContext } from '#core/validation/ui-components/component-context.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { takeFreeFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFieldFindings } from '#ui/pages/resource/field-findings.ts'
import { fieldKey, VALUE_ATTRIBUTE } from '#ui/pages/resource/field-guide.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { useComponentReads } from './component-editing.ts'
import { missingOf, RowPicksContext } from './foreign-row-fields.tsx'
import { SourceEditor } from './source-editor.tsx'

type OperandFieldProps = {
  field: FieldTarget
  label: string
  line: ConditionLine
  side: 'lhs' | 'rhs'
  onChange: (line: UiCondition) => void
}

/** What a test asks about, or compares it with. */
export function OperandField({ field, label, line, side, onChange }: OperandFieldProps) {
  const t = useTranslate()
  const id = useId()
  const { findings } = useFieldFindings(field, false)
  const isList = line.kind === 'rowElement'
  /** Of another row, which counts once all of it is chosen. */
  const [picks, setPicks] = useState<RowPicks>({})
  const source = isList ? undefined : line.kind === 'truthy' ? line.source : line[side]
  const missing = source?.kind === 'unset' ? missingOf(picks, t) : undefined
  const place = useRef<HTMLSpanElement>(null)
  /** The list of a row above is another condition, with controls of its own. */
  function changeKind(next: UiCondition): void {
    flushSync(() => onChange(next))
    takeFreeFocus(place.current?.querySelector<HTMLElement>(`[${VALUE_ATTRIBUTE}] button`) ?? null)
  }
  const isTold = !isList && findings.length > 0
  return (
    <span
      ref={place}
      data-field={fieldKey(field)}
      className="flex min-w-0 grow basis-56 flex-col gap-0.5 has-data-wide:basis-96 @max-[512px]/page:basis-full!"
    >
      <FieldRowContext value={{ label, isInvalid: false, describedBy: isTold ? id : undefined }}>
        <RowPicksContext value={{ picks, setPicks }}>
          {isList ? (
            <ParentListField line={line} onChange={onChange} onLeave={changeKind} />
          ) : (
            <ValueOperand label={label} line={line} side={side} onChange={onChange} onLeave={changeKind} />
          )}
        </RowPicksContext>
      </FieldRowContext>
      {isTold && (
        <span id={id} className="flex flex-col gap-0.5">
          {findings.map(({ key, severity, message }) => (
            <DiagnosticText key={key} severity={severity}>
              {missing ?? message}
            </DiagnosticText>
          ))}
        </span>
      )}
    </span>
  )
}

/** What somebody compares with is mostly a number or a word. */
const VALUE_FIRST = UiSourcePolicy.operandKinds.toSorted((a, b) => Number(b === 'literal') - Number(a === 'literal'))

function ValueOperand({
  label,
  line,
  side,
  onChange,
  onLeave,
}: Omit<OperandFieldProps, 'field' | 'line'> & { line: ValueLine; onLeave: (line: UiCondition) => void }) {
  const reads = useComponentReads()
  const { pkg, project } = usePackagePage()
  const parent = reads.rowElementTarget()
  const source = line.kind === 'truthy' ? line.source : line[side]
  const other = line.kind === 'truthy' ? undefined : line[side === 'lhs' ? 'rhs' : 'lhs']
  // The type above as the package calls it: only its own types can be named.
  const parentType =
    parent.kind === 'ok' && parent.coordinate.kind === 'ordinary'
      ? project.typeIndex.declarationsOfRoot(pkg, parent.coordinate.type)[0]?.id
      : undefined
  return (
    <SourceEditor
      label={label}
      source={source}
      kinds={side === 'lhs' ? UiSourcePolicy.operandKinds : VALUE_FIRST}
      properties={reads.owner.properties.ordered}
      literalType={typeOfOperand(other, reads)}
      onChange={(next) => onChange(withOperand(line, side, next))}
      further={
        line.kind === 'truthy' && parentType !== undefined
          ? {
              source: 'parentList',
              onChoose: () =>
                onLeave({
                  kind: 'rowElement',
                  source: { hostTypeId: parentType, propertyPath: [] },
                  list: UiValueSource.unset,
                }),
            }
          : undefined
      }
    />
  )
}

/** A fixed value is entered as what it is compared with. */
function typeOfOperand(other: UiValueSource | undefined, { owner, companionOf }: UiComponentContext): PropertyType {
  const property =
    other?.kind === 'property'
      ? owner.properties.byId.get(other.propertyId)
      : other?.kind === 'foreignRow'
        ? companionOf(other.sourceDomainTypeId)?.properties.byId.get(other.propertyId)
        : undefined
  return property?.type ?? PropertyType.primitive('string')
}

/** The row above has a place for each of the shown rows. */
function ParentListField({
  line,
  onChange,
  onLeave,
}: {
  line: Extract<ConditionLine, { readonly kind: 'rowElement' }>
  onChange: (line: UiCondition) => void
  onLeave: (line: UiCondition) => void
}) {
  const t = useTranslate()
  const { ownerOf } = useComponentReads()
  const found = line.source && ownerOf(line.source)
  const properties = found?.kind === 'success' ? found.value.properties : undefined
  const listId = line.list.kind === 'property' ? line.list.propertyId : undefined
  const lists = properties?.ordered.filter(({ type }) => UiSourcePolicy.isBoolListPropertyType(type)) ?? []
  return (
    <SourceField
      source="parentList"
      sources={() => [{ source: 'domainProperty' }, { source: 'parentList' }]}
      onChooseSource={(chosen) => {
        if (chosen === 'domainProperty') onLeave({ kind: 'truthy', source: UiValueSource.unset })
      }}
    >
      <PropertyField
        value={listId}
        valueLabel={listId && (properties?.byId.get(listId)?.name ?? formatUnresolvedId(t, listId))}
        optionsOf={() =>
          lists.map(({ id, name }) => ({
            value: id,
            label: name,
            description: t('pages:resource.source.kind.parentList'),
          }))
        }
        onChoose={(chosen) => onChange({ ...line, list: UiValueSource.property(PropertyId.trusted(chosen)) })}
      />
    </SourceField>
  )
}
