import { formatActionCategory } from '#core/messages/labels.ts'
import { isStaticObject, type StaticList } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { ActionLiteral } from '#core/values/types/action-literal.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ActionSelector } from './action-selector.tsx'
import { JsonEditor } from './json-editor.tsx'
import type { ValueEditorProps } from './value-editor.ts'

type LiteralProps<Value> = Omit<ValueEditorProps, 'type' | 'value'> & {
  readonly category: ActionCategory
  readonly value: Value
}

/** One action with its request as JSON, where there is no room for a form. */
export function ActionLiteralEditor({ category, value, onChange, disabled, commitOn }: LiteralProps<ActionLiteral>) {
  const t = useTranslate()
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-2">
      <ActionSelector
        category={category}
        value={value.action}
        label={t('pages:actionTransformEditor.actionLabel')}
        disabled={disabled}
        onChange={(action) => onChange({ ...value, action })}
      />
      <UnavailableAction category={category} action={value.action} />
      <JsonEditor
        kind="object"
        rows={3}
        label={t('pages:actionTransformEditor.requestLabel')}
        value={value.request}
        onChange={(request) => onChange({ ...value, request: isStaticObject(request) ? request : {} })}
        disabled={disabled}
        commitOn={commitOn}
        testId="action-literal-request-input"
      />
    </div>
  )
}

/** Tells of a chosen action that the catalog does not offer here. */
export function UnavailableAction({
  category,
  action,
}: {
  readonly category: ActionCategory
  readonly action: string
}) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  if (action === '' || catalog.getActionCategory(UnverifiedKvxActionName(action)) === category) return null
  return (
    <DiagnosticText severity="warning" testId="action-literal-unavailable-action">
      {t('pages:actionTransformEditor.unavailableAction', { action, category: formatActionCategory(t, category) })}
    </DiagnosticText>
  )
}

/** Several actions as JSON, to which chosen ones are added. */
export function ActionLiteralListEditor({ category, value, onChange, disabled, ...props }: LiteralProps<StaticList>) {
  const t = useTranslate()
  const append = t('pages:actionTransformEditor.appendActionLiteral')
  return (
    <JsonEditor
      {...props}
      kind="list"
      rows={4}
      value={value}
      onChange={onChange}
      disabled={disabled}
      testId="action-literal-list-input"
      below={(isRefused) => (
        <div className="flex flex-col gap-1">
          <span className="text-muted">{append}</span>
          <ActionSelector
            category={category}
            value=""
            label={append}
            disabled={disabled || isRefused}
            onChange={(action) => onChange([...value, { action, request: {} }])}
          />
        </div>
      )}
    />
  )
}
