/*
 * Edits a field that names a backend resource in one of three ways: by a mounted resource of the
 * project, by keys entered one by one, or by one binding for the whole name. The mount stands
 * beside the bindings, so edit changes the resource and editBindings its bindings, and a switch
 * between the ways uses both. The way shown follows from what is stored together with the last
 * choice. The project's resources are searched through one shared function, which the select, the
 * list of sources and the label of the mounted resource call.
 */
import { memo, useContext, useMemo, useState } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { ZuqRefSchemaType } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { createBindingDraftReader } from '#core/editing/bindings/draft-reader.ts'
import { putBinding } from '#core/editing/bindings/put-binding.ts'
import {
  type NameableResource,
  nameableResources,
  withNamedResource,
  withoutNamedResource,
} from '#core/editing/bindings/resource-names.ts'
import { buildZuqPreview } from '#core/editing/resources/views/previews.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { CatalogResourceDisplayLabeler, entryNameIn } from '#core/messages/labels/resource-labels.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Switch } from '#ui/kit/fields/check-box.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { requestFor } from '#ui/pages/master-data-resource/place-below.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { ResourceSelect } from '#ui/pages/value-editors/resource-select.tsx'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type BindingEditing, BindingEditingContext, type Bindings } from './binding-editing.ts'
import { BindingText } from './binding-text.tsx'
import { BindingValue } from './binding-value.tsx'
import { filledField, type NameSource, nameFrom, nameSourceOf } from './field-changes.ts'
import { isFilled } from './filled-binding.ts'
import { ScalarField } from './scalar-field.tsx'
import { zuqKeyFields } from './zuq-key-fields.ts'

type ResourceNameFieldProps = {
  field: FormField
  type: ZuqRefSchemaType
  bindings: Bindings
  mount: ZuqMountLink | undefined
  /** Of the whole resource: what a field names stands beside its bindings. */
  edit: (change: (shown: MasterDataResource) => MasterDataResource) => void
  resourceId: MasterDataResourceId
}

/** A field that names a resource of the backend: one of the project, by the keys of its name, or from a property. */
export const ResourceNameField = memo(function ResourceNameField(props: ResourceNameFieldProps) {
  const { field: slot, type, bindings, mount, edit, resourceId } = props
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { isEditable, rows, edit: editBindings } = useContext(BindingEditingContext)
  const path = BindingParameterPath.trusted(slot.name)
  const found = createBindingDraftReader(bindings).at(path)
  // A binding that is there but not filled counts as none, so an emptied one does not make the
  // field set.
  const whole = found !== undefined && isFilled(found) ? found : undefined
  // Paths are not checked for belonging to this field, so bindings must hold just its own: a
  // filled one of another field would count as a key here.
  const hasKeys = bindings.some((binding) => binding.parameterName !== path && isFilled(binding))
  const isSet = mount !== undefined || whole !== undefined || hasKeys
  const isOptional = acceptsNull(slot)
  /** What was chosen as long as nothing is entered for it. Who empties a text goes on in it. */
  const [chosen, choose] = useState<NameSource | undefined>(hasKeys ? 'static' : undefined)
  const source = nameSourceOf(whole, { isResource: mount !== undefined, hasKeys }, chosen)
  // An optional field without a value is switched off. The choice keeps it open after it is
  // switched on, while nothing has been entered yet; a required field is shown in any case.
  const isShown = isSet || chosen !== undefined || !isOptional
  const resources = useNameableResources(type, resourceId)
  // Stays undefined when the mounted resource is not among those that can be named here. Memoized
  // because resources() searches again with each call.
  const named = useMemo(
    () => (mount === undefined ? undefined : resources().find((each) => each.resource.id === mount.mountedResourceId)),
    [mount, resources],
  )
  // Without a scope this is a field of the model itself, not of an action's request.
  const wholeField = filledField(undefined, path, type)
  const text = fieldText(slot, language)
  // A mounted resource that was not found is labelled by its ID. Without a mount there is no label
  // at all.
  const label = mount?.mountedResourceId && (named?.label ?? formatUnresolvedId(t, mount.mountedResourceId))

  // Takes the mounted resource away before the bindings are changed for the next source, as the
  // name has one origin at a time. Switching the field off passes undefined: the bindings are then
  // treated as for resourceKey, and no choice remains to keep the row open.
  function nameBy(next: NameSource | undefined) {
    edit((shown) => withoutNamedResource(shown, slot.name))
    editBindings((all) => nameFrom(all, path, next ?? 'resourceKey', () => rows.choicesFor(wholeField)))
    choose(next)
  }
  // Tells whether the rows for the keys belong below. For resourceKey they wait until a resource
  // is mounted, as it supplies keys; for static they show unless one binding fills the whole name.
  // For a property this is false.
  const isByKeys = source === 'resourceKey' ? mount !== undefined : source === 'static' && whole === undefined
  // Needs a name made of keys, something set and a format in the type. Even then the note in the
  // row appears just when no key is missing, so a name that is half filled in is not shown as the
  // one sent.
  const preview =
    isByKeys && isSet && type.zuqFormat !== undefined
      ? buildZuqPreview({
          format: type.zuqFormat,
          fieldName: slot.name,
          bindings,
          mountedKeys: named?.keys,
          labelOf: rows.labelOf,
        })
      : undefined
  return (
    <>
      <FieldRow
        field={{ path }}
        label={text.label}
        name={text.name}
        tip={text.tip}
        isRequired={!isOptional}
        hasRowsInside={isByKeys}
        note={
          preview?.missingKeys.length === 0
            ? t('pages:masterDataResourceEditor.sentAs', { name: preview.text })
            : undefined
        }
        end={
          isEditable &&
          isOptional && (
            <Switch
              aria-label={text.label}
              checked={isShown}
              onCheckedChange={(isOn) => {
                // Switching on records the choice alone, and the resource stays unchanged until
                // something is picked or entered. Switching off does edit it, through nameBy.
                if (isOn) choose('resourceKey')
                else nameBy(undefined)
              }}
            />
          )
        }
      >
        {!isShown || (!isEditable && !isSet) ? (
          <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
        ) : !isEditable ? (
          whole === undefined ? (
            <span className="py-1">{label}</span>
          ) : (
            <BindingText binding={whole} type={type} name={slot.name} />
          )
        ) : (
          <SourceField<NameSource>
            source={source}
            sources={() => [
              { source: 'resourceKey', isUnavailable: resources().length === 0 },
              { source: 'static' },
              ...(rows.hasRows && rows.choicesFor(wholeField).length > 0
                ? [{ source: 'domainProperty' as const }]
                : []),
            ]}
            onChooseSource={nameBy}
          >
            {source === 'resourceKey' ? (
              <NamedResourceSelect
                fieldLabel={text.label}
                value={mount?.mountedResourceId}
                valueLabel={label}
                resources={resources}
                wanted={{ service: type.service, modelName: type.model }}
                onChoose={(next) => edit((shown) => withNamedResource(shown, slot.name, next))}
              />
            ) : isByKeys ? (
              <span className="px-2 py-0.75 text-muted">{t('pages:masterDataResourceEditor.byKeys')}</span>
            ) : (
              <BindingValue
                field={wholeField}
                name={slot.name}
                binding={whole}
                isChoosing={whole === undefined}
                onChange={(binding) => editBindings((all) => putBinding(all, binding))}
                onChosen={() => choose(undefined)}
              />
            )}
          </SourceField>
        )}
      </FieldRow>
      {isShown && isByKeys && <NameKeys fieldName={slot.name} type={type} bindings={bindings} named={named} />}
    </>
  )
})

type LabelledResource = NameableResource & { readonly label: string }

type NamedResourceSelectProps = {
  fieldLabel: string
  value: MasterDataResourceId | undefined
  /** Also of a resource that is gone. */
  valueLabel: string | undefined
  resources: () => readonly LabelledResource[]
  /** The model of which one can be made when there is none yet. */
  wanted: KvxResourceLocation
  onChoose: (resource: LabelledResource) => void
}

/**
 * Shares the values of the select with resource IDs, so no resource may have it as its ID.
 */
const NEW_RESOURCE = 'new'

function NamedResourceSelect(props: NamedResourceSelectProps) {
  const { fieldLabel, value, valueLabel, resources, wanted, onChoose } = props
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const ask = useAskFor()
  const { pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const modelNameOf = useModelNames()
  function optionsToAdd() {
    // One resource of exactly the wanted model is enough to leave the option out, while listed
    // resources of other models do not count.
    if (resources().some(({ resource }) => KvxResourceLocation.equals(resource.location, wanted))) return []
    // A new entry can be made for master data alone. A model that the catalog does not have ends
    // here as well.
    if (catalog.getModelFor(wanted)?.dataKind !== 'masterData') return []
    return [
      {
        value: NEW_RESOURCE,
        label: t('pages:masterDataResourceEditor.addNamed', { entry: entryNameIn(language, wanted, catalog) }),
      },
    ]
  }
  return (
    <ResourceSelect
      value={value}
      valueLabel={valueLabel}
      options={() => [
        ...resources().map(({ resource, label, keys }) => ({
          value: resource.id,
          label,
          description: [modelNameOf(resource.location), ...keys.values()].join(' · '),
        })),
        ...optionsToAdd(),
      ]}
      onValueChange={(id) => {
        // This asks for the dialog and changes nothing in the field: onChoose is not called for a
        // resource that does not exist yet.
        if (id === NEW_RESOURCE) return ask(requestFor(wanted, pkg, catalog))
        // The select hands back an ID, but the mount is made from the resource with its keys, so
        // it is looked up again. An ID that is no longer found is ignored.
        const chosen = resources().find(({ resource }) => resource.id === id)
        if (chosen !== undefined) onChoose(chosen)
      }}
      aria-label={fieldLabel}
      portaled
      testId="named-resource"
    />
  )
}

type NameKeysProps = {
  fieldName: FormField['name']
  type: ZuqRefSchemaType
  bindings: Bindings
  /** It gives the keys that it has itself. */
  named: NameableResource | undefined
}

/** The keys of which the name of a resource is made. */
function NameKeys({ fieldName, type, bindings, named }: NameKeysProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  const editing = useContext(BindingEditingContext)
  // The rows of the keys use the surrounding editing, except that models are looked up within the
  // service of this reference. Memoized, so that a render of this component alone does not give
  // all readers of the context a new value.
  const keysEditing = useMemo<BindingEditing>(
    () => ({ ...editing, namedModelOf: (key) => namedModelAt(key, { service: type.service }, catalog) }),
    [editing, catalog, type.service],
  )
  return (
    <BindingEditingContext value={keysEditing}>
      {zuqKeyFields(type, catalog).map((key) => {
        const keyPath = ZuqKeyPath.fromParts(fieldName, key.name)
        // A key whose name does not form a path with the field is left out.
        if (keyPath === undefined) return null
        const path = ZuqKeyPath.toBindingParameterPath(keyPath)
        // A key that the mounted resource has itself is shown as plain text with its origin. The
        // others get an editable field, so a resource that supplies two of three keys leaves one
        // to fill in.
        const given = named?.keys.get(key.name)
        return given === undefined ? (
          <ScalarField key={key.name} field={key} path={path} bindings={bindings} level={1} />
        ) : (
          <FieldRow key={key.name} field={{ path }} {...fieldText(key, language)} level={1}>
            <span className="py-1">
              {`${given} `}
              <span className="text-muted">{t('pages:masterDataResourceEditor.fromResource')}</span>
            </span>
          </FieldRow>
        )
      })}
    </BindingEditingContext>
  )
}

/** Looked for when a list opens; the same function until something other than a row changes. */
function useNameableResources(
  type: ZuqRefSchemaType,
  resourceId: MasterDataResourceId,
): () => readonly LabelledResource[] {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: resources follow from the structure alone
  return useMemo(() => {
    // Taken once for each memoized function, so the calls until the next change share the same
    // project and package.
    const bound = requirePackageRevision(project, pkg)
    // The search runs with each call, not when the function is made. Since the function changes
    // with the structure, a memo that depends on it, like the one for the named resource, is
    // renewed then too.
    return () =>
      nameableResources({ type, resourceId, bound, catalog }).map((named) => {
        // A resource can belong to another package, so the labeler is made for the package it is
        // from and not for the one being edited.
        const { label } = CatalogResourceDisplayLabeler.of(
          requirePackage(project, named.packageId),
          catalog,
          t,
        )(named.resource)
        // A resource called Sword is listed as Sword in its own package and as shop / Sword when
        // it comes from a package shop, which keeps equal labels of different packages apart.
        return { ...named, label: named.packageId === pkg.id ? label : `${named.packageId} / ${label}` }
      })
  }, [t, project.structure, pkg.id, catalog, type, resourceId])
}
