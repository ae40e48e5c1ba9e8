import { useContext, useId } from 'react'
import { Link } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { freeUiComponentTargets } from '#core/editing/ui-components/target-candidates.ts'
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFieldFindings } from '#ui/pages/resource/field-findings.ts'
import { fieldKey } from '#ui/pages/resource/field-guide.ts'
import { ComponentReadsContext, useComponentEditing } from './component-editing.ts'
import { useTypeOptions } from './type-options.ts'

/** As findings name the choice. */
const TARGET_FIELD = { path: 'target' }

/** What the component shows. Its items stay when it shows something else. */
export function ShownTarget({ target }: { target: UiComponentTarget }) {
  const t = useTranslate()
  const id = useId()
  const { project, pkg } = usePackagePage()
  const { isEditable, edit } = useComponentEditing()
  const { targetOptions, isExtension } = useTypeOptions()
  const { findings } = useFieldFindings(TARGET_FIELD, false)
  const key = UiComponentTarget.key(target)
  const choices = () => freeUiComponentTargets(bindPackage(project, pkg), target)
  const show = (next: UiComponentTarget) => edit((present) => ({ ...present, target: next }))
  function choose(chosen: string) {
    if (isExtension(chosen, (hostTypeId) => show({ hostTypeId, propertyPath: [] }))) return
    const next = choices().find((choice) => UiComponentTarget.key(choice) === chosen)
    if (next !== undefined) show(next)
  }
  return (
    <div data-field={fieldKey(TARGET_FIELD)} className="border-border border-b px-9 py-2.5">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <label htmlFor={id} className="font-semibold">
          {t('pages:uiComponent.shows')}
        </label>
        {isEditable ? (
          <span data-field-value className="w-64 max-w-full">
            <SearchableSelect
              id={id}
              value={key}
              valueLabel={componentLabel(target, pkg.id, project, t)}
              options={() => targetOptions(choices())}
              onValueChange={choose}
              placeholder={t('pages:uiComponent.chooseTarget')}
              searchPlaceholder={t('pages:uiComponent.searchTargets')}
              emptyText={t('pages:uiComponent.noTarget')}
              aria-invalid={findings.some(({ severity }) => severity === 'error')}
              portaled
              testId="component-target"
            />
          </span>
        ) : (
          <span id={id} className="select-text">
            {componentLabel(target, pkg.id, project, t)}
          </span>
        )}
      </div>
      {findings.map(({ key: findingKey, severity, message }) => (
        <DiagnosticText key={findingKey} severity={severity}>
          {message}
        </DiagnosticText>
      ))}
      {isEditable && <WayToKey />}
    </div>
  )
}

/** The key of a list is chosen on the page of its type. */
function WayToKey() {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const reads = useContext(ComponentReadsContext)
  if (reads === undefined || reads.owner.isKeyed) return null
  const { hostTypeId, propertyPath } = reads.target
  const to = linkTo(AppRoutes.domainTypeUrl(pkg.id, hostTypeId, propertyPath[0]))
  const type = pkg.domainTypes.get(hostTypeId)?.name
  return (
    to &&
    type && (
      <Link to={to} className="rounded-sm text-accent-hover hover:underline">
        {t('pages:userDataResourceEditor.openType', { type })}
      </Link>
    )
  )
}
