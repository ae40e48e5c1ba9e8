import { useMemo } from 'react'
import { followMount } from '#core/editing/bindings/follow-mount.ts'
import {
  decideMountOption,
  keyOfMountPath,
  type MountPathOptions,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { type RowScopeOption, rowScopeKey, rowScopeOptions } from '#core/editing/bindings/row-scope-choice.ts'
import { extendMountedType } from '#core/editing/resources/extend-mounted-type.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { DomainTypeId, type PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

type RowsSectionProps = { draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'> }

/** From which rows the resource makes its entries. */
export function RowsSection({ draft: { resource, edit } }: RowsSectionProps) {
  const t = useTranslate()
  const { project, pkg, isEditable } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const bound = useMemo(() => requirePackageRevision(project, pkg), [project, pkg])
  const { ownMountPath, rowSelection, parent } = resource
  const scopes = rowScopeOptions({ resource, bound })
  const typeText = rowTypeText(resource, resolveMountPathOptions(project, pkg), t)

  function read(mountPath: MountPath | undefined) {
    edit((shown) => {
      // An extension that was just made is in the project, though not drawn yet.
      const present = activeTab()?._project ?? project
      const presentPkg = present.getPackage(pkg.id) ?? pkg
      return followMount({ resource: shown, mountPath, bound: requirePackageRevision(present, presentPkg) })
    })
  }
  function choose(key: string) {
    const decision = decideMountOption(key, resolveMountPathOptions(project, pkg))
    if (decision.kind === 'mount') read(decision.mountPath)
    if (decision.kind !== 'mountThroughNewOverlay') return
    const extended = run(extendMountedType(DomainTypeId.generate(), decision.mountPath))
    if (extended.kind === 'failure') return
    const { typeId, typeName, isNew } = extended.value
    if (isNew) showSuccess(t('pages:masterDataResourceEditor.rowType.extended', { name: typeName }))
    read(MountPath.local(typeId))
  }
  return (
    <Section
      title={t('pages:masterDataResourceEditor.rows')}
      summary={typeText}
      defaultCollapsed={ownMountPath === undefined && parent.kind === 'root'}
      testId="rows-section"
    >
      <FieldRow field={{ path: 'ownMountPath' }} label={t('pages:resource.field.ownMountPath')}>
        {isEditable ? (
          <RowTypeSelect value={keyOfMountPath(ownMountPath)} valueLabel={typeText} onChoose={choose} />
        ) : (
          <span className="py-1">{typeText}</span>
        )}
      </FieldRow>
      {(scopes.length > FIXED_SCOPES || rowSelection !== undefined) && (
        <FieldRow field={{ path: 'rowSelection' }} label={t('pages:resource.field.rowSelection')}>
          <RowScopeSelect
            value={rowScopeKey(rowSelection)}
            options={withPresentScope(scopes, resource)}
            isEditable={isEditable}
            onChoose={({ selection }) => edit((shown) => withMembers(shown, { rowSelection: selection }))}
          />
        </FieldRow>
      )}
    </Section>
  )
}

/** "Automatic" and "all rows" are no choice by themselves. */
const FIXED_SCOPES = 2

function rowTypeText(
  { ownMountPath, parent }: MasterDataResource,
  { localTypes, inlineElements }: MountPathOptions,
  t: Translate,
): string {
  if (ownMountPath === undefined) {
    return t(`pages:masterDataResourceEditor.rowType.${parent.kind === 'root' ? 'none' : 'inherited'}`)
  }
  const key = keyOfMountPath(ownMountPath)
  const list = inlineElements.find((option) => option.key === key)
  if (list !== undefined) return [list.typeName, ...list.propertyNames].join('.')
  return (
    localTypes.find((option) => option.key === key)?.typeName ??
    formatUnresolvedId(t, MountPath.typeRoute(ownMountPath).typeId)
  )
}

type RowTypeSelectProps = { value: string; valueLabel: string; onChoose: (key: string) => void }

function RowTypeSelect({ value, valueLabel, onChoose }: RowTypeSelectProps) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const packageName = usePackageDisplayNameLookup()
  return (
    <SearchableSelect
      value={value}
      valueLabel={valueLabel}
      onValueChange={onChoose}
      options={() => rowTypeOptions(resolveMountPathOptions(project, pkg), t, (id) => packageName(id) ?? id)}
      placeholder={valueLabel}
      searchPlaceholder={t('pages:masterDataResourceEditor.rowType.search')}
      emptyText={t('pages:masterDataResourceEditor.rowType.notFound')}
      aria-label={`${t('pages:resource.field.ownMountPath')}: ${valueLabel}`}
      portaled
      testId="row-type"
    />
  )
}

function rowTypeOptions(
  { localTypes, inlineElements, dependencyTypes }: MountPathOptions,
  t: Translate,
  packageName: (id: PackageId) => string,
): readonly SearchableOption[] {
  return [
    { value: keyOfMountPath(undefined), label: t('pages:masterDataResourceEditor.rowType.none') },
    ...localTypes.map(({ key, typeName }) => ({
      value: key,
      label: typeName,
      group: t('pages:masterDataResourceEditor.rowType.ownTypes'),
    })),
    ...inlineElements.map(({ key, typeName, propertyNames }) => ({
      value: key,
      label: [typeName, ...propertyNames].join('.'),
      group: t('pages:masterDataResourceEditor.rowType.lists'),
    })),
    ...dependencyTypes.map(({ key, typeName, packageId, kind }) => ({
      value: key,
      label: typeName,
      description: t(`pages:masterDataResourceEditor.rowType.${kind}`, { package: packageName(packageId) }),
      group: t('pages:masterDataResourceEditor.rowType.otherPackages'),
      isDisabled: kind !== 'extend',
    })),
  ]
}

/** A choice that no longer applies stays in sight until another one is made. */
const withPresentScope = (
  options: readonly RowScopeOption[],
  { rowSelection }: MasterDataResource,
): readonly RowScopeOption[] =>
  options.some(({ key }) => key === rowScopeKey(rowSelection))
    ? options
    : [...options, { key: rowScopeKey(rowSelection) }]

type RowScopeSelectProps = {
  value: string
  options: readonly RowScopeOption[]
  isEditable: boolean
  onChoose: (option: RowScopeOption) => void
}

function RowScopeSelect({ value, options, isEditable, onChoose }: RowScopeSelectProps) {
  const t = useTranslate()
  const chosen = options.find(({ key }) => key === value)
  if (!isEditable) return <span className="py-1">{chosen && rowScopeText(chosen, t)}</span>
  return (
    <Select
      value={value}
      onValueChange={(key) => {
        const option = options.find((offered) => offered.key === key)
        if (option !== undefined) onChoose(option)
      }}
    >
      <SelectTrigger aria-label={t('pages:resource.field.rowSelection')} testId="row-scope" className="h-7!">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {options.map((option) => (
          <SelectItem key={option.key} value={option.key}>
            {rowScopeText(option, t)}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

function rowScopeText({ key, scope }: RowScopeOption, t: Translate): string {
  if (scope === undefined) {
    if (key === 'automatic' || key === 'allRows') return t(`pages:masterDataResourceEditor.rowScope.${key}`)
    return t(`pages:masterDataResourceEditor.rowScope.${key.startsWith('fkFanout') ? 'fanout' : 'broken'}`)
  }
  return t(`pages:masterDataResourceEditor.rowScope.${scope.selection.direction}`, {
    property: scope.property.name,
    type: mountedBindableProperties(scope.ancestor).sourceTypeName,
  })
}
