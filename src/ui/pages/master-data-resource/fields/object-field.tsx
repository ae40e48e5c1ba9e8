/*
 * Shows a field whose value is a child resource instead of a form in place. Children that exist
 * are listed as links. Without one, an editable package offers a button that asks for navigation,
 * builds the child, creates it by a package command and then shows its page. What is created comes
 * from the project as it is at that moment, not from the one that was rendered.
 */
import { ChevronRight } from 'lucide-react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { createMasterDataResource } from '#core/editing/resources/create/create-resource.ts'
import { buildNewObject } from '#core/editing/resources/create/new-object.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { Button } from '#ui/kit/button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { ChildLinks } from '#ui/pages/master-data-resource/child-links.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { requestNavigation } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

type ObjectFieldProps = { resource: MasterDataResource; field: FormField }

/** An object with a page of its own, because it has prices and rewards too. It is made when somebody fills it in. */
export function ObjectField({ resource, field }: ObjectFieldProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg, isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const run = usePackageCommand(pkg.id)
  const show = useShowNew()
  // Children are found by the name of the field they are mounted in. Their number decides the
  // view: links for one or more, otherwise the button or, where nothing can be edited, the text
  // for a value that is not set.
  const objects = pkg.masterDataResources.getArrayElementChildren(resource.id, field.name)
  const { label, name, tip } = fieldText(field, language)
  // For a type other than an inner model this stays undefined, and the parts named in the note
  // become an empty list.
  const model = field.type.kind === 'innerModel' ? catalog.getModelFor(field.type) : undefined
  // Its price and rewards are what people look for here.
  const parts = (model?.getPropertyEntries() ?? []).flatMap(([part, { description }]) =>
    model?.getModelRef(part) === undefined ? [] : fieldText({ name: part, description }, language).label,
  )
  // Each step needs the one before it: without a parent nothing is built, and without a built
  // object no command runs.
  function fillIn() {
    // This may run later than the render that passed it on, when the project has changed in
    // between. The active tab is therefore asked again, and the rendered project serves where it
    // gives none.
    const bound = requirePackage(activeTab()?._project ?? project, pkg.id)
    const parent = bound.pkg.masterDataResources.get(resource.id)
    const built = parent && buildNewObject({ bound, catalog, parent, field })
    const created = built && run(createMasterDataResource(built))
    // Covers both a command that did not succeed and one that was not run, where created is
    // undefined. Neither navigates.
    if (created?.kind !== 'success') return
    const { id } = created.value.resource
    show(id, AppRoutes.masterResourceUrl(pkg.id, id))
  }
  return (
    <FieldRow
      field={{ path: field.name }}
      label={label}
      name={name}
      tip={tip}
      isRequired
      note={objects.length === 0 ? NameList.format(t, parts) : undefined}
    >
      <ChildLinks resources={objects} />
      {objects.length === 0 &&
        (isEditable ? (
          <Button
            size="small"
            onClick={() => requestNavigation('newObject', fillIn, () => {})}
            className="w-fit"
            testId={`fill-in-${field.name}`}
          >
            {t('pages:masterDataResourceEditor.fillIn')}
            <ChevronRight aria-hidden="true" />
          </Button>
        ) : (
          <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
        ))}
    </FieldRow>
  )
}
