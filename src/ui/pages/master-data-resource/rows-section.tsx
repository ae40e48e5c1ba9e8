/*
 * Renders the section that sets which rows a master data resource makes its entries from and how
 * far those rows are narrowed. A chosen row type arrives as a key, is turned into a decision
 * against the project's mount options, and goes through the row-reading hook, which puts the draft
 * on the new mount path. A chosen scope replaces only `rowSelection` in the same draft. Both
 * fields work with string keys, so the stored value and the options have to get their keys from
 * the same functions. When the page is not editable, the same texts appear without controls.
 */
import { useMemo } from 'react'
import {
  decideMountOption,
  isReadable,
  keyOfMountPath,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { type RowScopeOption, rowScopeOptionKey, rowScopeOptions } from '#core/editing/bindings/row-scope-choice.ts'
import { entryNameIn } from '#core/messages/labels/resource-labels.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { languageOf } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { isSpread, listedParentsOf } from '#core/rows/row-scopes/listed-parents.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RowTypeSelect, rowsAboveText } from '#ui/pages/resource/row-type-select.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useReadRows } from './use-read-rows.ts'

type RowsSectionProps = { draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'> }

/** From which rows the resource makes its entries. */
export function RowsSection({ draft: { resource, edit } }: RowsSectionProps) {
  const t = useTranslate()
  const { project, pkg, isEditable } = usePackagePage()
  const readRows = useReadRows({ edit })
  // Ties the package to the project it is looked up in. The memo keeps one bound object until
  // either of them changes, so renders caused by other state reuse it.
  const bound = useMemo(() => requirePackageRevision(project, pkg), [project, pkg])
  const { ownMountPath, rowSelection } = resource
  const scopes = rowScopeOptions({ resource, bound })
  const catalog = useCatalogStore((state) => state.catalog)
  const listed = listedParentsOf(bound, catalog, resource)
  // With just the two fixed options, 2 > 2 is false and the field stays hidden. A stored selection
  // shows it anyway, so that the selection can be seen and changed, and so do listed parents that
  // are spread. `listed` may be undefined and is therefore tested before `isSpread` gets it.
  const hasScopeChoice =
    scopes.length > FIXED_SCOPES || rowSelection !== undefined || (listed !== undefined && isSpread(listed, project))
  // Index 1 is the entry after the resource itself, its parent. For a resource without ancestors
  // it is undefined, and `rowsAboveText` has to word that case too.
  const noneText = rowsAboveText(selfAndAncestors(pkg.masterDataResources, resource)[1], bound, t)
  // Without an own mount path the text of the "none" option stands in, so the summary, the label
  // of the select and the option itself agree.
  const typeText = rowTypeText(ownMountPath, bound, t) ?? noneText
  const entry = entryNameIn(languageOf(useLanguage()), resource.location, catalog)
  const question = t('pages:masterDataResourceEditor.rowType.label', { entry })

  // The select hands over a key, not a path. The options are resolved again at this moment, and a
  // decision that is not readable ends here with the draft unchanged.
  function choose(key: string) {
    const decision = decideMountOption(key, resolveMountPathOptions(project, pkg))
    if (isReadable(decision)) readRows(decision)
  }
  return (
    <Section
      title={t('pages:masterDataResourceEditor.rows')}
      summary={typeText}
      defaultCollapsed={ownMountPath === undefined}
      testId="rows-section"
    >
      <FieldRow field={{ path: 'ownMountPath' }} label={question}>
        {isEditable ? (
          <RowTypeSelect
            value={keyOfMountPath(ownMountPath)}
            valueLabel={typeText}
            aria-label={`${question}: ${typeText}`}
            onChoose={choose}
            noneLabel={noneText}
            portaled
          />
        ) : (
          <span className="py-1">{typeText}</span>
        )}
      </FieldRow>
      {hasScopeChoice && (
        <FieldRow field={{ path: 'rowSelection' }} label={t('pages:resource.field.rowSelection')}>
          <RowScopeSelect
            value={rowScopeOptionKey(rowSelection)}
            options={withPresentScope(scopes, resource)}
            isEditable={isEditable}
            onChoose={({ selection }) => edit((shown) => withMembers(shown, { rowSelection: selection }))}
          />
        </FieldRow>
      )}
    </Section>
  )
}

/** "Automatic" and "all rows" are no choice by themselves, unless they differ from what the rows say. */
const FIXED_SCOPES = 2

/**
 * Names the rows behind a mount path, or gives undefined when there is none, which lets the caller
 * choose the fallback. Inline lists are tried first because they need their property names as
 * well: type `Order` with the properties `lines` and `parts` reads `Order.lines.parts`.
 */
function rowTypeText(ownMountPath: MountPath | undefined, bound: ProjectPackage, t: Translate): string | undefined {
  if (ownMountPath === undefined) return undefined
  const key = keyOfMountPath(ownMountPath)
  const { inlineElements } = resolveMountPathOptions(bound.project, bound.pkg)
  const list = inlineElements.find((option) => option.key === key)
  if (list !== undefined) return [list.typeName, ...list.propertyNames].join('.')
  // Any other path is named by the type its route leads to. If the route does not resolve, the
  // type id is formatted as unresolved, so the field still shows something.
  const route = MountPath.typeRoute(ownMountPath)
  return bound.resolveMountPath(route)?.domainType.name ?? formatUnresolvedId(t, route.typeId)
}

/** A choice that no longer applies stays in sight until another one is made. */
const withPresentScope = (
  options: readonly RowScopeOption[],
  { rowSelection }: MasterDataResource,
): readonly RowScopeOption[] =>
  options.some(({ key }) => key === rowScopeOptionKey(rowSelection))
    ? options
    : [...options, { key: rowScopeOptionKey(rowSelection) }]

type RowScopeSelectProps = {
  value: string
  options: readonly RowScopeOption[]
  isEditable: boolean
  onChoose: (option: RowScopeOption) => void
}

/**
 * Keeps the select on string keys and gives the caller the whole option, whose `selection` goes
 * into the draft.
 */
function RowScopeSelect({ value, options, isEditable, onChoose }: RowScopeSelectProps) {
  const t = useTranslate()
  // The caller adds the present key to the options when it is not among them, so a match is
  // expected here. Without one, the read-only view would be an empty span.
  const chosen = options.find(({ key }) => key === value)
  if (!isEditable) return <span className="py-1">{chosen && rowScopeText(chosen, t)}</span>
  return (
    <Select
      value={value}
      onValueChange={(key) => {
        // Maps the key back to its option. A key that is not offered changes nothing.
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

/**
 * Words an option by its key when it has no scope, and by its scope otherwise. The two fixed keys
 * have messages of their own, a key that starts with `fkFanout` reads as `fanout`, and whatever is
 * left reads as `broken`. That last case also covers a stored choice that was appended with a key
 * alone.
 */
function rowScopeText({ key, scope }: RowScopeOption, t: Translate): string {
  if (scope === undefined) {
    if (key === 'automatic' || key === 'allRows') return t(`pages:masterDataResourceEditor.rowScope.${key}`)
    return t(`pages:masterDataResourceEditor.rowScope.${key.startsWith('fkFanout') ? 'fanout' : 'broken'}`)
  }
  // The direction is part of the message key, so a new direction needs a message under `rowScope`
  // as well.
  return t(`pages:masterDataResourceEditor.rowScope.${scope.selection.direction}`, {
    property: scope.property.name,
    type: mountedBindableProperties(scope.ancestor).sourceTypeName,
  })
}
