/*
 * Lists the resources that a transform imports from other packages and offers further ones to add.
 * The keys, the options and the changed lists come from imports in the editing context; this
 * section words them and passes a new list to edit. A key is first resolved to its resource, and
 * what that yields decides whether it appears as an error, as plain text or as a link.
 */
import { Link } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import type { ResourceOption } from '#core/editing/action-transforms/resource-imports.ts'
import { IMPORTS_PATH } from '#core/messages/findings/finding-fields.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { fieldKey } from '#ui/pages/resource/field-guide.ts'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useEditing } from './transform-editing.ts'
import { useResourceLabel } from './use-resource-imports.ts'

/** The resources of other packages that outputs can name. */
export function ImportsSection() {
  // The lookups are taken here once, as hooks cannot be called inside the loops below; the
  // functions they return can.
  const t = useTranslate()
  const { isEditable, edit, imports } = useEditing()
  const nameOf = usePackageDisplayNameLookup()
  const labelOf = useResourceLabel()
  const modelNameOf = useModelNames()
  const { importedKeys, availableImportOptions } = imports
  // Sets the package before the model, as in "Shop · Item". A package without a display name goes
  // by its plain name.
  const descriptionOf = ({ pkg, resource }: ResourceOption) =>
    `${nameOf(pkg.id) ?? pkg.name} · ${modelNameOf(resource.location)}`
  // The section is left out when nothing is imported and nothing could be added, be it for want of
  // options or of edit rights. Existing imports are shown to readers too.
  if (importedKeys.length === 0 && (availableImportOptions.length === 0 || !isEditable)) return null
  // Starts collapsed while there are no imports, so an empty list takes little room.
  return (
    <Section
      title={t('pages:actionTransformEditor.imports')}
      count={importedKeys.length}
      defaultCollapsed={importedKeys.length === 0}
      testId="imports-section"
    >
      <div data-field={fieldKey({ path: IMPORTS_PATH })} className="flex max-w-2xl flex-col gap-1">
        <p className="pb-1 text-muted">{t('pages:actionTransformEditor.importsHint')}</p>
        {importedKeys.map((key) => {
          // Undefined when the key leads to no exported resource. The row stays, worded as an
          // error, and can still be removed, which is the way to get rid of such a key.
          const option = imports.exportedResource(key)
          const label = option === undefined ? t('pages:actionTransformEditor.missingImport') : labelOf(option)
          // Stays undefined without a resource, and also when there is no route to link to; in the
          // second case the label is shown as plain text.
          const to = option && linkTo(AppRoutes.masterResourceUrl(option.pkg.id, option.resource.id))
          return (
            <div key={key} data-testid="imported-resource" className="flex min-h-8 items-center gap-2">
              {option === undefined && <DiagnosticText severity="error">{label}</DiagnosticText>}
              {option !== undefined && to === undefined && <span className="truncate">{label}</span>}
              {to !== undefined && (
                <Link to={to} className="truncate rounded-sm text-accent-hover hover:underline">
                  {label}
                </Link>
              )}
              <span className="min-w-0 flex-1 truncate text-muted">{option && descriptionOf(option)}</span>
              {isEditable && (
                <RemoveButton
                  name={label}
                  onRemove={() => edit((present) => ({ ...present, importedResourceRefs: imports.removeImport(key) }))}
                />
              )}
            </div>
          )
        })}
        {isEditable && availableImportOptions.length > 0 && (
          <span className="w-72 max-w-full">
            <SearchableSelect
              value={undefined}
              options={() =>
                availableImportOptions.map((option) => ({
                  value: option.id,
                  label: labelOf(option),
                  description: descriptionOf(option),
                }))
              }
              onValueChange={(id) => {
                // Without a result nothing is edited. Otherwise the new list replaces the old one
                // and the rest of the transform is kept. The value of the select stays undefined,
                // as a chosen resource belongs in the list above and not in the select.
                const importedResourceRefs = imports.addImport(id)
                if (importedResourceRefs !== undefined) edit((present) => ({ ...present, importedResourceRefs }))
              }}
              placeholder={t('pages:actionTransformEditor.addImport')}
              searchPlaceholder={t('pages:masterDataEditor.searchResources')}
              emptyText={t('pages:masterDataEditor.noResourceFound')}
              aria-label={t('pages:actionTransformEditor.addImport')}
              portaled
              testId="add-import"
            />
          </span>
        )}
      </div>
    </Section>
  )
}
