import { type FormField, getTransactionActionFormSchema } from '#core/catalog/schema/form-schema.ts'
import { type KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { UNSET_ACTION_VALUE } from '#core/values/types/action-literal.ts'
import type { ActionPropertyType } from '#core/values/types/property-type.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { UnavailableAction } from '#ui/pages/value-editors/action-literal-editor.tsx'
import { ActionSelector } from '#ui/pages/value-editors/action-selector.tsx'
import { classifySchemaValue } from '#ui/pages/value-editors/schema-value.ts'
import { ClearValueButton, TypeMismatchBlock } from '#ui/pages/value-editors/value-marks.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ActionRequest } from './action-request.tsx'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneFindings } from './pane-field.tsx'
import { findingsHere } from './pane-findings.ts'
import { startOfRequest } from './request-fields.ts'

/** An action of the backend with a field for each part of its request. */
export function ActionEditor(props: PaneEditorProps<ActionPropertyType>) {
  const { type, packageId, label, value, onChange, disabled, findings } = props
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const shape = classifySchemaValue(type, value)
  if (shape.kind !== 'action') {
    return (
      <TypeMismatchBlock type={type} value={value} disabled={disabled} onReset={() => onChange(UNSET_ACTION_VALUE)} />
    )
  }
  const { action, request } = shape.value
  const fieldsOf = (name: string): readonly FormField[] =>
    Result.valueOrUndefined(getTransactionActionFormSchema(catalog, UnverifiedKvxActionName(name))) ?? []
  const fields = fieldsOf(action)
  const names = new Set<string | number>([...fields.map(({ name }) => name), ...Object.keys(request)])
  const choose = (chosen: KvxActionName) =>
    onChange({ ...shape.value, action: chosen, request: startOfRequest(fieldsOf(chosen), request) })
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <div className="flex min-w-0 items-center gap-1">
        <div className="min-w-0 flex-1">
          <ActionSelector
            category={shape.category}
            value={action}
            label={label}
            disabled={disabled}
            onChange={choose}
          />
        </div>
        {action !== '' && !disabled && <ClearValueButton onClear={() => onChange(null)} />}
      </div>
      <UnavailableAction category={shape.category} action={action} />
      <PaneFindings findings={findingsHere(findings, (step) => names.has(step))} />
      {action === '' ? (
        <p className="text-muted">{t('pages:masterDataEditor.selectActionPrompt')}</p>
      ) : (
        <ActionRequest
          key={action}
          packageId={packageId}
          actionName={action}
          fields={fields}
          request={request}
          onChange={(next) => onChange({ ...shape.value, request: next })}
          disabled={disabled}
          findings={findings}
        />
      )}
    </div>
  )
}
