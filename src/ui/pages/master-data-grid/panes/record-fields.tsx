import type { ComponentType } from 'react'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { propertyLabel } from '#ui/pages/master-data-grid/cells/record-texts.ts'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneField } from './pane-field.tsx'
import { findingsBelow } from './pane-findings.ts'

type RecordField = {
  readonly property: DomainTypeProperty
  readonly declaringPackageId: PackageId
  readonly isKey?: boolean
}

type RecordFieldsProps = Pick<PaneEditorProps, 'packageId' | 'onChange' | 'disabled' | 'findings'> & {
  readonly record: StaticObject
  readonly fields: readonly RecordField[]
  readonly Editor: ComponentType<PaneEditorProps>
}

/** The members of a record that stands inside a cell. */
export function RecordFields({ record, fields, Editor, onChange, findings, packageId, disabled }: RecordFieldsProps) {
  const language = useLanguage()
  return (
    <div className="flex min-w-0 flex-col gap-3">
      {fields.map(({ property, declaringPackageId, isKey = false }) => {
        const { id, name, type, requirement } = property
        const label = propertyLabel(property, language)
        return (
          <PaneField
            key={id}
            label={label}
            name={name}
            isRequired={isKey || Requirement.isAlwaysRequired(requirement)}
            testId={`member-${name}`}
          >
            <div className={type.kind === 'inline' ? 'border-border border-l pl-3' : 'contents'}>
              <Editor
                type={type}
                packageId={packageId}
                declaringPackageId={declaringPackageId}
                propertyId={id}
                label={label}
                value={inlineMemberOf(record, id)}
                onChange={(value) => onChange(withMember(record, id, value))}
                disabled={disabled}
                findings={findingsBelow(findings, id)}
              />
            </div>
          </PaneField>
        )
      })}
    </div>
  )
}

/** A member without a value is not stored. */
export function withMember(record: StaticObject, name: string, value: StaticValue): StaticObject {
  if (value !== null) return { ...record, [name]: value }
  const { [name]: _removed, ...others } = record
  return others
}

const MOST_VALUES = 4

/** The first values, for lines that stand for a whole record. */
export const recordSummary = (record: StaticObject, properties: readonly Pick<DomainTypeProperty, 'id'>[]): string =>
  properties
    .map(({ id }) => inlineMemberOf(record, id))
    .filter((value) => (typeof value === 'string' && value.trim() !== '') || typeof value === 'number')
    .slice(0, MOST_VALUES)
    .join(' · ')
