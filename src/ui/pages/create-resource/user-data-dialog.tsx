/*
 * Asks for a model, its master data, its rows and its keys in one form, and creates the player
 * data from them. The form holds only the raw answers; validation, submission and the fields each
 * derive the choice from them through choiceOf. On submit the rows are mounted first, because the
 * resource is built with the resulting path, then the create command runs and the new resource is
 * shown.
 */
import { z } from 'zod'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { isReadable, MOUNT_PATH_NONE_KEY } from '#core/editing/bindings/mount-options.ts'
import type { KeyStates } from '#core/editing/resources/create/key-proposals.ts'
import { createUserDataResource } from '#core/editing/resources/create/user-data-plan.ts'
import type { UserDataResourceId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormControl, FormField, FormItem, FormLabel, FormMessage } from '#ui/kit/fields/form-field.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { RowTypeSelect } from '#ui/pages/resource/row-type-select.tsx'
import { useMountedRows } from '#ui/pages/resource/use-mounted-rows.ts'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { keysWithoutRows, NO_KEYS } from './key-choices.ts'
import { KeyFields } from './key-fields.tsx'
import { ModelList } from './model-list.tsx'
import { keyOfEntry } from './model-search.ts'
import { type NewUserDataAnswers, NO_MASTER, resourceOf } from './new-user-data.ts'
import { useKeyFaultText } from './use-key-fault-text.ts'
import { useNewUserData } from './use-new-user-data.ts'

/** Begins with the master data, which brings rows and most keys along. */
export function CreateUserDataDialog({ request, onClose }: PackageDialogProps<'userDataResource'>) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const labelOf = useCatalogDisplayLabel(pkg.id)
  const run = usePackageCommand(pkg.id)
  const mountRows = useMountedRows()
  const show = useShowNew()
  // These functions belong to the project of this render, so after a change by others the next
  // render judges the same answers against the new state.
  const { entries, choiceOf, masterFaultOf, keyFaultOf } = useNewUserData(request)
  const textOfFault = useKeyFaultText()
  return (
    <FormDialog<NewUserDataAnswers, NewUserDataAnswers, UserDataResourceId>
      open
      onOpenChange={onClose}
      title={t('dialogs:createUserData.title')}
      description={entries.length === 0 ? t('dialogs:createResource.placeGone') : undefined}
      submitDisabled={() => entries.length === 0}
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
          // The check goes on after this fault. It brings no key fault with it, because keyFaultOf
          // gives none while the plan is blocked.
          const master = masterFaultOf(values)
          if (master !== undefined) {
            const message =
              master.kind === 'masterDataAbsent'
                ? t('dialogs:createUserData.masterDataAbsent', { name: master.name })
                : t(`dialogs:createUserData.${master.kind}`)
            addIssue({ code: 'custom', path: ['master'], message })
          }
          // Catches a type that can no longer be read, for example one deleted after it was
          // chosen.
          const rows = choiceOf(values)?.decision
          if (rows !== undefined && !isReadable(rows)) {
            // Returning here skips the key check: keys may point to properties of the rows, so
            // they cannot be judged before the rows are settled.
            return addIssue({ code: 'custom', path: ['type'], message: t('dialogs:createResource.typeGone') })
          }
          const fault = keyFaultOf(values)
          if (fault !== undefined) addIssue({ code: 'custom', path: ['keys'], message: textOfFault(fault) })
        })}
      defaultValues={{
        model: entries[0] ? keyOfEntry(entries[0]) : '',
        master: '',
        type: MOUNT_PATH_NONE_KEY,
        keys: NO_KEYS,
      }}
      onSubmit={(values, { refuse, stay }) => {
        const choice = choiceOf(values)
        // Nothing is mounted or created while the plan is blocked or the rows cannot be read. The
        // check also narrows the types for the calls below.
        if (choice?.plan.kind !== 'ready' || !isReadable(choice.decision)) return stay()
        // A failure ends the submit before any resource is built.
        const rows = mountRows(choice.decision)
        if (rows.kind === 'failure') return refuse(rows.error)
        // The path from the mounted rows is used here, not the one in the choice. An undefined
        // result means that a key is still undecided.
        const built = resourceOf(choice, rows.value)
        if (built === undefined) return stay()
        const created = run(createUserDataResource(built), { silent: true })
        // The id has to come from built, since calling resourceOf again would generate another
        // one.
        return created.kind === 'failure' ? refuse(created.error) : built.id
      }}
      onSuccess={(id) => show(id, AppRoutes.userResourceUrl(pkg.id, id))}
      fields={(form) => {
        // Without a known model there is no choice, and only the model list is shown.
        const choice = choiceOf(form.values)
        const { masters = [], model } = choice ?? {}
        // Master data and type both decide which rows are read. Keys answered from properties of
        // the old rows would not belong to the new ones, so the answers go through keysWithoutRows
        // on each such change.
        const change = (name: 'master' | 'type', value: string) => {
          form.setValue(name, value)
          form.setValue('keys', keysWithoutRows(form.values.keys))
        }
        // Choosing a model empties master, so the proposal for that model applies instead of an id
        // picked for the previous one. The select shows the linked id rather than the form value,
        // which makes a proposal visible although the answer is still empty. Leaving master data
        // out is offered only where the link is optional. The row type appears once the plan is
        // ready without master data; while some is linked, the type would have no effect.
        return (
          <>
            <ModelList form={form} entries={entries} areRoots={false} onChoose={() => change('master', '')} />
            {model !== undefined && model.masterLink.kind !== 'none' && (
              <FormField form={form} name="master">
                <FormItem>
                  <FormLabel>{t('dialogs:createUserData.master')}</FormLabel>
                  <FormControl>
                    <SearchableSelect
                      value={choice?.linkedMasterResourceId ?? NO_MASTER}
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
                  <FormMessage />
                </FormItem>
              </FormField>
            )}
            {choice !== undefined && <KeyFields form={form} choice={choice} allowSkip />}
          </>
        )
      }}
    />
  )
}
