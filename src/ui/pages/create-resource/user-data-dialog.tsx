import { z } from 'zod'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import {
  decideMountOption,
  MOUNT_PATH_NONE_KEY,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { type KeyStates, proposeUserDataKeys } from '#core/editing/resources/create/key-proposals.ts'
import {
  buildNewUserData,
  createUserDataResource,
  offeredUserData,
  planUserDataResourceCreation,
} from '#core/editing/resources/create/user-data-plan.ts'
import { languageOf } from '#core/messages/language.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { UserDataResourceId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormControl, FormField, FormItem, FormLabel, FormMessage } from '#ui/kit/fields/form-field.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { RowTypeSelect } from '#ui/pages/resource/row-type-select.tsx'
import { useMountedRows } from '#ui/pages/resource/use-mounted-rows.ts'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { KeyFields, NO_KEYS } from './key-fields.tsx'
import { keyOfEntry, ModelList } from './model-list.tsx'
import { modelEntryOf } from './model-search.ts'

type Values = {
  readonly model: string
  /** The master data that it belongs to; empty for the first that fits. */
  readonly master: string
  readonly type: string
  /** Only what differs from the proposal. */
  readonly keys: KeyStates
}

const NO_MASTER = 'none'

/** Begins with the master data, which brings rows and most keys along. */
export function CreateUserDataDialog({ request, onClose }: PackageDialogProps<'userDataResource'>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const labelOf = useCatalogDisplayLabel(pkg.id)
  const run = usePackageCommand(pkg.id)
  const mountRows = useMountedRows()
  const show = useShowNew()

  const rootOf = (service: string) =>
    pkg.masterDataResources.find(({ id, parent, location }) =>
      request.rootResourceId === undefined
        ? parent.kind === 'root' && location.service === service
        : id === request.rootResourceId,
    )
  const offered = offeredUserData({ pkg, catalog }, request.rootResourceId)
  const entries = offered.map((each) => ({ ...each, ...modelEntryOf(each, language) }))
  const mounts = resolveMountPathOptions(project, pkg)

  const choiceOf = ({ model: key, master, type, keys: changed }: Values) => {
    const entry = entries.find((candidate) => keyOfEntry(candidate) === key)
    if (entry === undefined) return undefined
    const { model, masters } = entry
    const location = { service: model.serviceName, modelName: model.name }
    const chosen = master === NO_MASTER ? undefined : (masters.find(({ id }) => id === master) ?? masters[0])
    const plan = planUserDataResourceCreation({ model, linkedMasterResourceId: chosen?.id, pkg, catalog })
    const decision = decideMountOption(chosen === undefined ? type : MOUNT_PATH_NONE_KEY, mounts)
    const mountPath = 'mountPath' in decision ? decision.mountPath : undefined
    const keys = plan.kind === 'ready' ? plan.keys : []
    const bound = requirePackage(project, pkg.id)
    const properties = mountPath && getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location, keys })
    const proposed = proposeUserDataKeys({ keys, properties, root: rootOf(location.service), catalog })
    const states = new Map([...proposed, ...changed])
    return { entry, location, chosen, plan, decision, keys, properties, states }
  }
  const masterProblem = (values: Values): string | undefined => {
    const choice = choiceOf(values)
    if (choice?.plan.kind !== 'blocked') return undefined
    const { masters, model } = choice.entry
    const needed = model.masterModelName && catalog.getModel(model.serviceName, model.masterModelName)
    if (masters.length > 0 || needed === undefined) return t(`dialogs:createUserData.${choice.plan.reason}`)
    return t('dialogs:createUserData.masterDataAbsent', {
      name: modelEntryOf({ service: choice.entry.service, model: needed }, language).name,
    })
  }

  return (
    <FormDialog<Values, Values, UserDataResourceId>
      open
      onOpenChange={onClose}
      title={t('dialogs:createUserData.title')}
      testId="create-user-data-dialog"
      submitTestId="create-user-data-submit"
      submitLabel={t('common:button.create')}
      schema={z
        .object({
          model: z.string().min(1, t('dialogs:createResource.missingModel')),
          master: z.string(),
          type: z.string(),
          keys: z.custom<KeyStates>(),
        })
        .superRefine((values, { addIssue }) => {
          const problem = masterProblem(values)
          if (problem !== undefined) addIssue({ code: 'custom', path: ['master'], message: problem })
          const states = choiceOf(values)?.states.values() ?? []
          if (Array.from(states).some((state) => state.kind === 'static' && state.value === '')) {
            addIssue({ code: 'custom', path: ['keys'], message: t('dialogs:createResource.missingKey') })
          }
        })}
      defaultValues={{
        model: entries[0] ? keyOfEntry(entries[0]) : '',
        master: '',
        type: MOUNT_PATH_NONE_KEY,
        keys: NO_KEYS,
      }}
      onSubmit={(values, { refuse, stay }) => {
        const choice = choiceOf(values)
        if (choice?.plan.kind !== 'ready') return stay()
        const rows = mountRows(choice.decision)
        if (rows.kind === 'failure') return refuse(rows.error)
        const { location, plan, states: keys } = choice
        const id = UserDataResourceId.generate()
        const built = buildNewUserData({ id, location, plan, mountPath: rows.value, keys })
        if (built === undefined) return stay()
        const created = run(createUserDataResource(built), { silent: true })
        return created.kind === 'failure' ? refuse(created.error) : id
      }}
      onSuccess={(id) => show(id, AppRoutes.userResourceUrl(pkg.id, id))}
      fields={(form) => {
        const choice = choiceOf(form.values)
        const { masters = [], model } = choice?.entry ?? {}
        const change = (name: 'model' | 'master' | 'type', value: string) => {
          form.setValue(name, value)
          form.setValue('keys', NO_KEYS)
          if (name === 'model') form.setValue('master', '')
        }
        return (
          <>
            <FormField form={form} name="model">
              <FormItem>
                <ModelList
                  entries={entries}
                  areRoots={false}
                  value={form.values.model}
                  onValueChange={(value) => change('model', value)}
                />
                <FormMessage />
              </FormItem>
            </FormField>
            {model !== undefined && model.masterLink.kind !== 'none' && (
              <FormField form={form} name="master">
                <FormItem>
                  <FormLabel>{t('dialogs:createUserData.master')}</FormLabel>
                  <FormControl>
                    <SearchableSelect
                      value={choice?.chosen?.id ?? NO_MASTER}
                      options={[
                        ...masters.map((master) => ({ value: master.id, label: labelOf(master).label })),
                        ...(model.masterLink.kind === 'optional'
                          ? [{ value: NO_MASTER, label: t('dialogs:createUserData.noMaster') }]
                          : []),
                      ]}
                      onValueChange={(value) => change('master', value)}
                      placeholder={t('dialogs:createUserData.chooseMaster')}
                      searchPlaceholder={t('dialogs:createUserData.searchMaster')}
                      emptyText={t('dialogs:createUserData.noMasterFound')}
                      testId="mount-target-select"
                    />
                  </FormControl>
                  <FormMessage />
                </FormItem>
              </FormField>
            )}
            {choice?.plan.kind === 'ready' && choice.chosen === undefined && (
              <FormField form={form} name="type">
                <FormItem>
                  <FormLabel>{t('pages:userDataResourceEditor.rowType')}</FormLabel>
                  <FormControl>
                    <RowTypeSelect
                      value={form.values.type}
                      noneLabel={t('pages:userDataResourceEditor.noRows')}
                      onChoose={(value) => change('type', value)}
                    />
                  </FormControl>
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
                allowSkip
              />
            )}
          </>
        )
      }}
    />
  )
}
