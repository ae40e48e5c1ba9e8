import { useLayoutEffect, useRef } from 'react'
import { z } from 'zod'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import {
  decideMountOption,
  MOUNT_PATH_NONE_KEY,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { packFormModel } from '#core/editing/resources/create/create-form.ts'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import { createMasterDataResource } from '#core/editing/resources/create/create-resource.ts'
import { judgeNewResource } from '#core/editing/resources/create/judge-new-resource.ts'
import { type KeyStates, ownKeysOf, proposeKeys } from '#core/editing/resources/create/key-proposals.ts'
import { buildNewResource } from '#core/editing/resources/create/new-resource.ts'
import { holdsEntries, proposeRows, rowIdsAt } from '#core/editing/resources/create/propose-rows.ts'
import { entryNameIn } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Package } from '#core/model/packages/package.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import {
  FormControl,
  FormDescription,
  FormField,
  FormItem,
  FormLabel,
  FormMessage,
} from '#ui/kit/fields/form-field.tsx'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { RowTypeSelect, rowsAboveText } from '#ui/pages/resource/row-type-select.tsx'
import { useMountedRows } from '#ui/pages/resource/use-mounted-rows.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { KeyFields, NO_KEYS } from './key-fields.tsx'
import { keyOfEntry, ModelList } from './model-list.tsx'
import { type ModelEntry, modelEntryOf } from './model-search.ts'

type Values = {
  readonly model: string
  /** As proposed until somebody chooses. */
  readonly type: string | null
  /** Only what differs from the proposal. */
  readonly keys: KeyStates
}

/** Asks for the model where there are several, for the type whose rows become entries, and for the keys. */
export function CreateMasterDataDialog({ request, onClose }: PackageDialogProps<'masterDataResource'>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const run = usePackageCommand(pkg.id)
  const mountRows = useMountedRows()
  const { findingLine } = useFindingWording()
  const show = useShowNew()

  const place = request.location
  const isRoot = place.kind === 'root'
  const offered = Result.valueOrUndefined(packFormModel(place, { pkg, catalog })) ?? []
  const entries = offered.map((model) => modelEntryOf(model, language))
  const mounts = resolveMountPathOptions(project, pkg)
  const bound = requirePackage(project, pkg.id)
  const above = resourcesAbove(place, pkg)
  const mountPathAbove = above[0] && pkg.masterDataResources.resolveEffectiveMountPath(above[0])
  // An action is about the rows of the resource that it belongs to.
  const asksForRows = !isRoot && !offered.every(({ model }) => model.isTransactionValueModel)

  const proposedRows = (key: string) => {
    const entry = entries.find((candidate) => keyOfEntry(candidate) === key)
    return entry && proposeRows({ project, packageId: pkg.id, catalog, place, model: entry.model })
  }
  const typeOf = ({ model, type }: Pick<Values, 'model' | 'type'>) =>
    type ?? proposedRows(model)?.type.key ?? MOUNT_PATH_NONE_KEY
  const [best] = isRoot ? entries.filter(({ service }) => service.serviceName === request.service) : entries
  const first = best === undefined ? '' : keyOfEntry(best)
  // Entries of a list come from rows; a type is only proposed where there is no doubt about it.
  const asksFirstForType =
    asksForRows &&
    mountPathAbove === undefined &&
    place.kind !== 'directChild' &&
    proposedRows(first)?.isUnsure !== false

  const choiceOf = (values: Values) => {
    const entry = entries.find((candidate) => keyOfEntry(candidate) === values.model)
    if (entry === undefined) return undefined
    const location = { service: entry.service.serviceName, modelName: entry.model.name }
    const keys = ownKeysOf(catalog, location)
    const decision = decideMountOption(typeOf(values), mounts)
    const mountPath = 'mountPath' in decision ? decision.mountPath : undefined
    const read = mountPath ?? mountPathAbove
    const properties = read && getUICompatibleMountPropertiesPerKey({ bound, mountPath: read, catalog, location, keys })
    const proposed = proposeKeys({ keys, location, structure: project.structure, above, properties })
    return { entry, location, keys, decision, mountPath, properties, states: new Map([...proposed, ...values.keys]) }
  }
  /** Why the keys are not right yet. */
  const keyProblem = (values: Values): string | undefined => {
    const choice = choiceOf(values)
    if (choice === undefined) return undefined
    const built = buildNewResource({ catalog, place, ...choice, mountPathAbove, keys: choice.states })
    if (built === undefined) return t('dialogs:createResource.missingKey')
    const outcome = Result.valueOrUndefined(judgeNewResource(built, { project, pkg, catalog }))
    if (outcome?.kind !== 'bindingFailure') return undefined
    const subject = { kind: 'masterDataResource', packageId: pkg.id, resourceId: built.resource.id } as const
    return outcome.errors.map((source) => findingLine({ family: 'masterData', subject, source })).join(' ')
  }

  return (
    <FormDialog<Values, Values, MasterDataResourceId>
      open
      onOpenChange={onClose}
      title={t('dialogs:createResource.title')}
      description={entries.length === 1 && entries[0] ? descriptionOf(entries[0]) : undefined}
      testId="create-resource-dialog"
      submitTestId="create-resource-submit"
      submitLabel={t('common:button.create')}
      schema={z
        .object({
          model: z.string().min(1, t('dialogs:createResource.missingModel')),
          type: z.string().nullable(),
          keys: z.custom<KeyStates>(),
        })
        .superRefine((values, { addIssue }) => {
          const message = keyProblem(values)
          if (message !== undefined) addIssue({ code: 'custom', path: ['keys'], message })
        })}
      defaultValues={{
        model: first,
        type: null,
        keys: NO_KEYS,
      }}
      onSubmit={(values, { refuse, stay }) => {
        const choice = choiceOf(values)
        if (choice === undefined) return stay()
        const rows = mountRows(choice.decision)
        if (rows.kind === 'failure') return refuse(rows.error)
        const { location, states: keys } = choice
        const built = buildNewResource({ catalog, place, location, mountPath: rows.value, mountPathAbove, keys })
        if (built === undefined) return stay()
        const created = run(createMasterDataResource(built), { silent: true })
        if (created.kind === 'failure') return refuse(created.error)
        const { resource, staying } = created.value
        if (staying.length > 0) {
          showWarning((t) => t('dialogs:createResource.staying', { fields: NameList.format(t, staying) }))
        }
        return resource.id
      }}
      onSuccess={(id) => show(id, AppRoutes.masterResourceUrl(pkg.id, id))}
      fields={(form) => {
        const choice = choiceOf(form.values)
        return (
          <>
            {entries.length === 1 && !asksFirstForType && <FirstFocus />}
            {entries.length > 1 && (
              <FormField form={form} name="model">
                <FormItem>
                  <ModelList
                    entries={entries}
                    areRoots={isRoot}
                    value={form.values.model}
                    onValueChange={(model) => {
                      form.setValue('model', model)
                      form.setValue('keys', NO_KEYS)
                    }}
                  />
                  <FormMessage />
                </FormItem>
              </FormField>
            )}
            {asksForRows && (
              <FormField form={form} name="type">
                <FormItem>
                  <FormLabel>
                    {choice === undefined
                      ? t('pages:resource.field.ownMountPath')
                      : t('pages:masterDataResourceEditor.rowType.label', {
                          entry: entryNameIn(language, choice.location, catalog),
                        })}
                  </FormLabel>
                  {/* Above the list, which would hide it. */}
                  {choice !== undefined && choice.mountPath === undefined && (
                    <FormDescription>
                      {t(
                        `dialogs:createResource.${holdsEntries(choice.entry.model, catalog) ? 'ownEntriesOfType' : 'entriesOfType'}`,
                        { entry: entryNameIn(language, choice.location, catalog) },
                      )}
                    </FormDescription>
                  )}
                  <FormControl>
                    <RowTypeSelect
                      value={typeOf(form.values)}
                      onChoose={(chosen) => {
                        form.setValue('type', chosen)
                        form.setValue('keys', NO_KEYS)
                      }}
                      // The list gives the focus back first.
                      onClose={() => queueMicrotask(focusButton)}
                      noneLabel={rowsAboveText(above[0], bound, t)}
                      defaultOpen={asksFirstForType && entries.length === 1}
                    />
                  </FormControl>
                  {choice?.mountPath !== undefined && (
                    <EntriesHint model={choice.entry.model} mountPath={choice.mountPath} />
                  )}
                </FormItem>
              </FormField>
            )}
            {choice !== undefined && (
              <KeyFields
                form={form}
                model={choice.entry.model}
                keys={choice.keys}
                states={choice.states}
                properties={choice.properties}
                allowSkip={false}
              />
            )}
          </>
        )
      }}
    />
  )
}

const descriptionOf = ({ name, explanation }: ModelEntry): string =>
  explanation === '' ? name : `${name}: ${explanation}`

/** From the one below which the new resource is to stand to its root. */
function resourcesAbove(place: CreateLocation, { masterDataResources }: Package): readonly MasterDataResource[] {
  if (place.kind === 'root') return []
  const id = place.kind === 'intermediateArrayChild' ? place.intermediate.parentResourceId : place.parentResourceId
  const parent = masterDataResources.get(id)
  return parent === undefined ? [] : selfAndAncestors(masterDataResources, parent)
}

const MAX_NAMED_ENTRIES = 4

/** What a choice of rows comes to, before anything is made. */
function EntriesHint({ model, mountPath }: { model: ModelCatalog; mountPath: MountPath }) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const bound = requirePackage(project, pkg.id)
  const ids = rowIdsAt(bound, mountPath)
  const site = bound.resolveMountPathToSite(mountPath)
  if (ids === undefined || site === undefined) return null
  const entry = entryNameIn(language, { service: model.serviceName, modelName: model.name }, catalog)
  const names = NameList.formatCapped(t, {
    names: ids,
    maxListed: MAX_NAMED_ENTRIES,
    formatRemainder: (count) => t('common:label.nameListMore', { count }),
  })
  return (
    <FormDescription>
      {ids.length === 0
        ? t('dialogs:createResource.noEntries', { type: mountedBindableProperties(site).sourceTypeName })
        : t(`dialogs:createResource.${holdsEntries(model, catalog) ? 'ownEntries' : 'entries'}`, { entry, names })}
    </FormDescription>
  )
}

/** After the last question, Enter creates. */
const focusButton = () => document.activeElement?.closest('form')?.querySelector<HTMLElement>('[type=submit]')?.focus()

/** Where nothing has to be chosen, typing starts in the first empty key, or Enter creates at once. */
function FirstFocus() {
  const place = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const form = place.current?.closest('form')
    const empty = Array.from(form?.querySelectorAll<HTMLInputElement>('fieldset input') ?? []).find(
      ({ value }) => value === '',
    )
    const first = empty ?? form?.querySelector<HTMLElement>('[type=submit]')
    first?.focus()
  }, [])
  return <span ref={place} hidden />
}
