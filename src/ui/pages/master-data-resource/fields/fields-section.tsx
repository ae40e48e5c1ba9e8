/*
 * Draws the fields of one resource's model and turns what is entered into edits of its draft. The
 * fields of the form schema are filtered, split into those shown at first and those on demand, and
 * drawn by rowOf, where a binding field gets just the bindings of its own top-level name. Rows
 * reach the draft through BindingEditingContext, whose value stays the same while only bindings or
 * fields change. What is filled or linked but fits no row is listed as stray, so that it can still
 * be removed.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { isActionFieldsModel } from '#core/catalog/catalog-queries.ts'
import { type FormField, getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import { isFieldLeftOut } from '#core/editing/bindings/field-presence.ts'
import { collectBindingExpressionCandidates } from '#core/editing/bindings/formula-suggestions.ts'
import { withModelBindings } from '#core/editing/bindings/model-bindings.ts'
import { withoutNamedResource } from '#core/editing/bindings/resource-names.ts'
import { isObjectOfItsOwn } from '#core/editing/resources/create/new-object.ts'
import { filledModelFields, withoutModelField } from '#core/editing/resources/edited-fields.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { ChildLinks } from '#ui/pages/master-data-resource/child-links.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { MoreSettings } from '#ui/pages/resource/more-settings.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type BindingEditing, BindingEditingContext, type Bindings, type RowProperties } from './binding-editing.ts'
import { BindingField } from './binding-field.tsx'
import { useFieldGroups } from './field-groups.ts'
import { ObjectField } from './object-field.tsx'
import { ResourceNameField } from './resource-name-field.tsx'
import { StrayFields } from './stray-fields.tsx'
import { visibleFields } from './visible-fields.ts'

type FieldsSectionProps = {
  draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'>
  rows: RowProperties
}

const NO_FIELDS: readonly FormField[] = []
const NO_BINDINGS: Bindings = []

/** What the model takes besides resources below it and actions: first what it needs or has, the rest on demand. */
export function FieldsSection({ draft: { resource, edit }, rows }: FieldsSectionProps) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const language = languageOf(useLanguage())
  const { pkg } = usePackagePage()
  const { location, declaredBindings, resourceLinks, parent } = resource
  const schema = getModelFormSchema({ catalog, ...location })
  // A failed schema goes on with no fields instead of returning here, because the hooks below have
  // to run at every render. The failure is shown at the end.
  const fields = schema.kind === 'success' ? schema.value : NO_FIELDS
  const bindings = declaredBindings.toArray()
  // A group stays the same array while none of its bindings changes, which lets the memo of
  // BindingField pass over fields that an edit leaves alone.
  const groupOf = useFieldGroups(bindings)
  const model = catalog.getModelFor(location)
  // An object of its own stays only if its requirement is conditional, and a field that belongs to
  // an action property drops out. Without a model no requirement can be read, so such objects drop
  // out as well.
  const visible = visibleFields(fields, { bindings, mounts: resourceLinks.zuqMounts }).filter(
    ({ name, type }) =>
      // Those that every resource of the model can have stand below it.
      (!isObjectOfItsOwn({ type }) || model?.getProperty(name)?.requirement.kind === 'conditional') &&
      (model === undefined || actionPropertyFieldOf(model, name) === undefined),
  )
  const isLinked = (name: string) => resourceLinks.zuqMounts.some(({ parameterName }) => parameterName === name)
  // One of three reasons is enough: null does not fit, a binding fills it, or a resource is linked
  // to it. The link is asked for separately because it stands in zuqMounts and not among the
  // bindings.
  const isNeeded = (field: FormField) =>
    !acceptsNull(field) ||
    !isFieldLeftOut(groupOf(field.name), BindingParameterPath.trusted(field.name)) ||
    isLinked(field.name)
  // The hook asks isNeeded only at the first render; a field that is filled later does not move to
  // the front.
  const { first, others, showsOthers, setShowsOthers } = useFirstFields(visible, isNeeded)
  const editing = useModelEditing({ location, bindings, fields, rows, edit })
  // The special cases come first: an object of its own, then resources that are elements of the
  // field, then the name of a resource. Whatever is left gets a plain binding field.
  function rowOf(field: FormField) {
    if (isObjectOfItsOwn(field)) return <ObjectField key={field.name} resource={resource} field={field} />
    const children = pkg.masterDataResources.getArrayElementChildren(resource.id, field.name)
    // Where both fill it, one of them has to go.
    if (children.length > 0 && groupOf(field.name).length === 0) {
      const { label, name, tip } = fieldText(field, language)
      return (
        <FieldRow key={field.name} field={{ path: field.name }} label={label} name={name} tip={tip}>
          <ChildLinks resources={children} />
        </FieldRow>
      )
    }
    // A reference without a zuqFormat is edited like any other value. The mount is passed along
    // because the bindings of the field do not tell of a linked resource.
    return field.type.kind === 'zuqRef' && field.type.zuqFormat !== undefined ? (
      <ResourceNameField
        key={field.name}
        field={field}
        type={field.type}
        bindings={groupOf(field.name)}
        mount={resourceLinks.zuqMounts.find(({ parameterName }) => parameterName === field.name)}
        edit={edit}
        resourceId={resource.id}
      />
    ) : (
      <BindingField
        key={field.name}
        field={field}
        path={BindingParameterPath.trusted(field.name)}
        bindings={groupOf(field.name)}
        note={
          parent.kind === 'root' && field.name === 'name' ? t('pages:masterDataResourceEditor.nameWarning') : undefined
        }
      />
    )
  }
  // The two lists need different removals: the first takes a field's bindings out, the second the
  // link to a resource. After a failed schema all names from filledModelFields are stray, and the
  // second list is empty because there are no fields to go through.
  const strayFields = (
    <>
      <StrayFields
        names={filledModelFields(resource).filter(
          (name) => schema.kind === 'failure' || model?.getProperty(name) === undefined,
        )}
        bindings={bindings}
        onRemove={(name) => edit((shown) => withoutModelField(shown, name))}
      />
      <StrayFields
        // Resources that are linked to fields which hold no name.
        names={fields.flatMap(({ name, type }) => (type.kind !== 'zuqRef' && isLinked(name) ? [name] : []))}
        bindings={NO_BINDINGS}
        onRemove={(name) => edit((shown) => withoutNamedResource(shown, KvxPropertyName.trusted(name)))}
      />
    </>
  )
  // Its action fills them.
  if (isActionFieldsModel(model) && bindings.length === 0) return null
  // The count includes the fields on demand: with four shown first and three behind MoreSettings
  // it is 7.
  return (
    <Section title={t('pages:masterDataResourceEditor.fields')} count={visible.length} testId="fields-section">
      <BindingEditingContext value={editing}>
        {schema.kind === 'failure' ? (
          <>
            <DiagnosticText severity="error" className="py-1">
              {t('pages:masterDataResourceEditor.modelGone', { model: location.modelName })}
            </DiagnosticText>
            {strayFields}
          </>
        ) : (
          <>
            {first.map(rowOf)}
            {strayFields}
            {others.length > 0 && <MoreSettings settings={others} isOpen={showsOthers} onToggle={setShowsOthers} />}
            {showsOthers && others.map(rowOf)}
          </>
        )}
      </BindingEditingContext>
    </Section>
  )
}

/** Fields that are needed or filled come first, the rest on demand. */
function useFirstFields(visible: readonly FormField[], isNeeded: (field: FormField) => boolean) {
  // What is switched off stays where it is as long as the page is open.
  const [firstNames, setFirstNames] = useState<ReadonlySet<string>>(
    () => new Set(visible.filter(isNeeded).map(({ name }) => name)),
  )
  // A field for which null stops fitting after an edit joins the first ones, and it stays there
  // even if null fits again later.
  const added = visible.filter((field) => !firstNames.has(field.name) && !acceptsNull(field))
  // Setting state during the render makes React render again at once, before anything is shown.
  // This ends because the added names are then in the set; without the check of the length it
  // would go on without end.
  if (added.length > 0) setFirstNames(new Set([...firstNames, ...added.map(({ name }) => name)]))
  const [showsOthers, setShowsOthers] = useState(false)
  const others = visible.filter(({ name }) => !firstNames.has(name))
  // It counts as hidden only while the rest is closed and not empty.
  useHiddenFields(!showsOthers && others.length > 0, {
    // A path deep inside is found by its top field, limit.scope by limit. A path with a scope
    // belongs to the request of an action, so it is never among these fields.
    holds: ({ scope = '', path }) =>
      scope === '' &&
      others.some(({ name }) => name === BindingParameterPath.topLevelName(BindingParameterPath.trusted(path))),
    open: () => setShowsOthers(true),
  })
  return { first: visible.filter(({ name }) => firstNames.has(name)), others, showsOthers, setShowsOthers }
}

type ModelEditing = Pick<MasterDataResource, 'location'> &
  Pick<FieldsSectionProps, 'rows'> &
  Pick<FieldsSectionProps['draft'], 'edit'> & {
    readonly bindings: readonly RuntimeValueBinding[]
    readonly fields: readonly FormField[]
  }

/** Edits the bindings of the model itself. The same object while only these change. */
function useModelEditing({ location: { service }, bindings, fields, rows, edit }: ModelEditing): BindingEditing {
  const { isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // The callbacks below read bindings and fields from here when they are called. As dependencies
  // of the memo they would renew the context value with each entry, and all fields that read it
  // would be drawn again.
  const latest = useRef({ bindings, fields })
  // Without a list of dependencies this runs after each commit, before the browser paints, so an
  // event finds the values that belong to what is on the screen.
  useLayoutEffect(() => {
    latest.current = { bindings, fields }
  })
  // It stays the same object only as long as the caller also passes the same rows and the same
  // edit.
  return useMemo(
    () => ({
      isEditable,
      namedModelOf: (field) => namedModelAt(field, { service }, catalog),
      rows,
      // The change is applied to the resource that edit hands in, not to the one of the render in
      // which the callback was made.
      edit: (change) => edit((shown) => withModelBindings(shown, latest.current.fields, change)),
      parametersFor: (path) => collectBindingExpressionCandidates(latest.current.bindings, latest.current.fields, path),
    }),
    [isEditable, catalog, service, rows, edit],
  )
}
