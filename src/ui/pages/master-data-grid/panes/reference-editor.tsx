import { languageOf } from '#core/messages/language.ts'
import type { RefPropertyType } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { referenceOptions } from '#ui/pages/master-data-grid/cells/ref-options.ts'
import { ClearValueButton } from '#ui/pages/value-editors/value-marks.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import type { PaneEditorProps } from './pane-editor.ts'

/** A row of another type, by its id. */
export function ReferenceEditor(props: PaneEditorProps<RefPropertyType>) {
  const { type, packageId, declaringPackageId, label, value, onChange, disabled, findings, placeholder, isElement } =
    props
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project } = useProjectPage()
  const { targetTypeId } = type
  const options =
    targetTypeId === undefined
      ? []
      : referenceOptions({ project, packageId, declaringPackageId, targetTypeId, value, language, t })
  const isSet = value !== undefined && value !== null && value !== ''
  return (
    <div className="flex min-w-0 items-center gap-1">
      <SearchableSelect
        value={typeof value === 'string' ? value : undefined}
        onValueChange={onChange}
        options={options}
        placeholder={placeholder ?? t('pages:masterDataEditor.chooseRow')}
        searchPlaceholder={t('pages:masterDataEditor.searchRows')}
        emptyText={t('pages:masterDataEditor.noRowFound')}
        disabled={disabled}
        aria-label={label}
        aria-invalid={findings.some(({ severity }) => severity === 'error')}
      />
      {isSet && !disabled && !isElement && <ClearValueButton onClear={() => onChange(null)} />}
    </div>
  )
}
