/*
 * Shows the input for a fixed parameter value and picks between two editors. A reference with a
 * known target type, whose value is null or a string, gets a list of names made from
 * referenceOptions; anything else goes to the general property editor, with the parameter type
 * turned into a schema type first. Both report through the same onChange, and no state is kept
 * here.
 */
import { useContext } from 'react'
import { languageOf } from '#core/messages/language.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { referenceOptions } from '#ui/pages/master-data-grid/cells/ref-options.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { ListedName } from '#ui/pages/value-editors/name-editor.tsx'
import { parameterSchemaType } from '#ui/pages/value-editors/parameter-schema-type.ts'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import type { CommitMode } from '#ui/pages/value-editors/value-editor.ts'

type ParameterValueProps = {
  label: string
  type: ParameterType
  /** Has the transform with the parameter. */
  declaringPackageId: PackageId
  value: StaticValue
  onChange: (value: StaticValue) => void
  commitOn?: CommitMode | undefined
  testId?: string
}

/** A fixed value that a parameter of a transform gets or is compared with. References are chosen among the rows. */
export function ParameterValue({ type, declaringPackageId, value, ...props }: ParameterValueProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const { isInvalid, describedBy } = useContext(FieldRowContext)
  // A reference that holds something else, say the number 5, is left to the general editor, since
  // the list works on names as strings.
  const isRow = type.kind === 'ref' && (value === null || typeof value === 'string')
  if (!isRow || type.targetTypeId === undefined) {
    return <PropertyValueEditor {...props} type={parameterSchemaType(type)} value={value} />
  }
  // pkg is the package of the shown page, declaringPackageId the one that has the transform. They
  // differ when a transform of another package is called, so both are handed on.
  const target = { packageId: pkg.id, declaringPackageId, targetTypeId: type.targetTypeId }
  return (
    <ListedName
      {...props}
      value={value ?? ''}
      isInvalid={isInvalid}
      describedBy={describedBy}
      namesOf={() =>
        referenceOptions({ ...target, project, value: undefined, language, t }).map(({ value: name, description }) => ({
          name,
          texts: description ?? '',
        }))
      }
    />
  )
}
