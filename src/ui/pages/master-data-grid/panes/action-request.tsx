import { useMemo, useState } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { NameEditor } from '#ui/pages/value-editors/name-editor.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { ResourceSelect } from '#ui/pages/value-editors/resource-select.tsx'
import { ClearValueButton, StoredJson } from '#ui/pages/value-editors/value-marks.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { PaneField, PaneFindings } from './pane-field.tsx'
import { findingsBelow, type PaneFinding } from './pane-findings.ts'
import { withMember } from './record-fields.tsx'
import { type KeyState, keyStateOf, shownFields } from './request-fields.ts'
import { type RequestResource, requestResourcesOf, resourceOfRequest } from './request-resources.ts'

type ActionRequestProps = {
  readonly packageId: PackageId
  readonly actionName: string
  readonly fields: readonly FormField[]
  readonly request: StaticObject
  readonly onChange: (request: StaticObject) => void
  readonly disabled: boolean
  readonly findings: readonly PaneFinding[]
}

/** The fields of a request that apply, and from which resource they come. */
export function ActionRequest(props: ActionRequestProps) {
  const { packageId, actionName, fields, request, onChange, disabled, findings } = props
  const t = useTranslate()
  const resources = useRequestResources(packageId, actionName)
  const [chosenKey, choose] = useState(() => resourceOfRequest(resources, request)?.key)
  const chosen = resources.find(({ key }) => key === chosenKey)
  const unknown = Object.keys(request).filter((name) => !fields.some((field) => field.name === name))
  const write = (name: string, value: StaticValue) => onChange(withMember(request, name, value))
  return (
    <>
      {resources.length > 0 && (
        <PaneField label={t('pages:masterDataEditor.requestResource')}>
          <RequestResourceSelect
            resources={resources}
            value={chosen}
            disabled={disabled}
            onChoose={(resource) => {
              choose(resource.key)
              onChange({ ...request, ...resource.fields })
            }}
          />
        </PaneField>
      )}
      {shownFields(fields, request).map((field) => (
        <ActionParameterField
          key={field.name}
          packageId={packageId}
          actionName={actionName}
          parameter={field}
          value={request[field.name]}
          onChange={write}
          keyState={keyStateOf(chosen, field.name, request)}
          readOnly={disabled}
          findings={findingsBelow(findings, field.name)}
        />
      ))}
      {unknown.map((name) => (
        <PaneField key={name} label={name}>
          <div className="flex min-w-0 items-start gap-1">
            <StoredJson value={request[name]} />
            {!disabled && <ClearValueButton onClear={() => write(name, null)} />}
          </div>
          <PaneFindings findings={findingsBelow(findings, name)} />
        </PaneField>
      ))}
    </>
  )
}

const textOf = (value: StaticValue | undefined): string | undefined =>
  value === undefined || value === null ? undefined : String(value)

/** The resources that can fill in fields of an action's request. */
export function useRequestResources(packageId: PackageId, actionName: string): readonly RequestResource[] {
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: resources follow from the structure alone
  return useMemo(() => {
    const pkg = project.getPackage(packageId)
    return pkg === undefined ? [] : requestResourcesOf({ project, pkg, catalog, actionName })
  }, [project.structure, packageId, catalog, actionName])
}

type RequestResourceSelectProps = {
  readonly resources: readonly RequestResource[]
  readonly value: RequestResource | undefined
  readonly disabled: boolean
  readonly onChoose: (resource: RequestResource) => void
  /** Not inside a dialog. */
  readonly portaled?: boolean
}

/** Fills in the keys of a resource, which would otherwise be typed by hand. */
export function RequestResourceSelect(props: RequestResourceSelectProps) {
  const { resources, value, disabled, onChoose, portaled = false } = props
  const t = useTranslate()
  const modelNameOf = useModelNames()
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  return (
    <ResourceSelect
      value={value?.key}
      onValueChange={(key) => {
        const chosen = resources.find((each) => each.key === key)
        if (chosen !== undefined) onChoose(chosen)
      }}
      options={resources.map(({ key, packageId, resource, fields }) => ({
        value: key,
        label: CatalogResourceDisplayLabeler.of(requirePackage(project, packageId), catalog, t)(resource).label,
        description: `${modelNameOf(resource.location)} · ${Object.values(fields).join(' / ')}`,
      }))}
      disabled={disabled}
      aria-label={t('pages:masterDataEditor.requestResource')}
      portaled={portaled}
      testId="request-resource"
    />
  )
}

type ActionParameterFieldProps = Pick<ActionRequestProps, 'packageId' | 'actionName'> & {
  readonly parameter: FormField
  readonly value: StaticValue | undefined
  readonly onChange: (name: string, value: StaticValue) => void
  readonly keyState: KeyState | undefined
  readonly readOnly: boolean
  readonly findings: readonly PaneFinding[]
}

function ActionParameterField(props: ActionParameterFieldProps) {
  const { packageId, actionName, parameter, value, onChange, keyState, readOnly, findings } = props
  const { name, type, requirement } = parameter
  const language = languageOf(useLanguage())
  const { label, tip = '' } = fieldText(parameter, language)
  const catalog = useCatalogStore((state) => state.catalog)
  const pkg = useProjectPage().project.getPackage(packageId)
  const isRequired = Requirement.isAlwaysRequired(requirement)
  const isInvalid = findings.some(({ severity }) => severity === 'error')
  const isText = value === undefined || value === null || typeof value === 'string'
  const location =
    readOnly || !isText
      ? undefined
      : namedModelAt(
          { path: BindingParameterPath.trusted(name), type },
          { actionName: UnverifiedKvxActionName(actionName) },
          catalog,
        )
  return (
    <PaneField
      label={label}
      name={name}
      isRequired={isRequired}
      description={tip}
      mark={keyState && <KeySyncIndicator keyState={keyState} />}
      testId={`parameter-${name}`}
    >
      {location !== undefined && pkg !== undefined ? (
        <NameEditor
          location={location}
          pkg={pkg}
          value={textOf(value) ?? ''}
          onChange={(next) => onChange(name, next)}
          commitOn="confirm"
          label={label}
          isInvalid={isInvalid}
        />
      ) : (
        <PropertyValueEditor
          type={type}
          label={label}
          parameterName={name}
          value={value}
          onChange={(next) => onChange(name, next)}
          commitOn="confirm"
          clearable={!readOnly}
          defaultExpanded={isRequired}
          disabled={readOnly}
          invalid={isInvalid}
        />
      )}
      <PaneFindings findings={findings} />
    </PaneField>
  )
}

function KeySyncIndicator({ keyState }: { readonly keyState: KeyState }) {
  const t = useTranslate()
  const isSynced = keyState === 'synced'
  return (
    <span
      data-testid="key-sync-indicator"
      data-status={keyState}
      className={isSynced ? 'text-sm text-success' : 'text-sm text-warning'}
    >
      {t(isSynced ? 'pages:masterDataEditor.keySynced' : 'pages:masterDataEditor.keyModified')}
    </span>
  )
}
