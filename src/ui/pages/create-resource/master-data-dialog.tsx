import { useLayoutEffect, useRef } from 'react'
import { z } from 'zod'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { isReadable } from '#core/editing/bindings/mount-options.ts'
import { createMasterDataResource } from '#core/editing/resources/create/create-resource.ts'
import type { KeyStates } from '#core/editing/resources/create/key-proposals.ts'
import { holdsEntries, rowIdsAt } from '#core/editing/resources/create/propose-rows.ts'
import { placedText } from '#core/messages/findings/finding-places.ts'
import { entryNameIn } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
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
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { NO_KEYS } from './key-choices.ts'
import { KeyFields } from './key-fields.tsx'
import { ModelList } from './model-list.tsx'
import type { ModelEntry } from './model-search.ts'
import type { NewMasterData, NewMasterDataAnswers } from './new-master-data.ts'
import { useKeyFaultText } from './use-key-fault-text.ts'
import { useNewMasterData } from './use-new-master-data.ts'

/** Asks for the model where there are several, for the type whose rows become entries, and for the keys. */
export function CreateMasterDataDialog({ request, onClose }: PackageDialogProps<'masterDataResource'>) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const mountRows = useMountedRows()
  const show = useShowNew()
  const questions = useNewMasterData(request)
  const { entries, choiceOf } = questions
  const textOfFault = useKeyFaultText()
  return (
    <FormDialog<NewMasterDataAnswers, NewMasterDataAnswers, MasterDataResourceId>
      open
      onOpenChange={onClose}
      title={t('dialogs:createResource.title')}
      description={entries.length > 1 ? undefined : descriptionOf(entries[0], t)}
      submitDisabled={() => entries.length === 0}
      testId="create-resource-dialog"
      submitTestId="create-resource-submit"
      submitLabel={t('common:button.create')}
      schema={z
        .object({
          model: z.string().min(1, t('dialogs:createResource.missingModel')),
          type: z.string().nullable(),
          keys: z.custom<KeyStates>(),
        })
        .superRefine((answers, { addIssue }) => {
          const rows = choiceOf(answers)?.decision
          if (rows !== undefined && !isReadable(rows)) {
            return addIssue({ code: 'custom', path: ['type'], message: t('dialogs:createResource.typeGone') })
          }
          const fault = questions.keyFaultOf(answers)
          if (fault !== undefined) addIssue({ code: 'custom', path: ['keys'], message: textOfFault(fault) })
        })}
      defaultValues={{ model: questions.firstModel, type: null, keys: NO_KEYS }}
      onSubmit={(answers, { refuse, stay }) => {
        const choice = choiceOf(answers)
        if (choice === undefined || !isReadable(choice.decision)) return stay()
        const rows = mountRows(choice.decision)
        if (rows.kind === 'failure') return refuse(rows.error)
        const built = questions.build(choice, rows.value)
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
            {entries.length === 1 && !questions.asksFirstForType && <FirstFocus />}
            {entries.length > 1 && (
              <ModelList
                form={form}
                entries={entries}
                areRoots={request.location.kind === 'root'}
                onChoose={() => form.setValue('keys', NO_KEYS)}
              />
            )}
            {questions.asksForRows && <RowsField form={form} questions={questions} />}
            {choice !== undefined && <KeyFields form={form} choice={choice} allowSkip={false} />}
          </>
        )
      }}
    />
  )
}

/** Of the only thing that fits. Nothing does when others have deleted the place meanwhile. */
function descriptionOf(only: ModelEntry | undefined, t: Translate): string {
  if (only === undefined) return t('dialogs:createResource.placeGone')
  return only.explanation === '' ? only.name : placedText(only.name, only.explanation, t)
}

/** The type whose rows become entries, with what a choice comes to. */
function RowsField({ form, questions }: { form: DialogForm<NewMasterDataAnswers>; questions: NewMasterData }) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const choice = questions.choiceOf(form.values)
  const entry = choice && entryNameIn(language, choice.model.location, catalog)
  return (
    <FormField form={form} name="type">
      <FormItem>
        <FormLabel>
          {entry === undefined
            ? t('pages:resource.field.ownMountPath')
            : t('pages:masterDataResourceEditor.rowType.label', { entry })}
        </FormLabel>
        {/* Above the list, which would hide it. */}
        {choice !== undefined && choice.mountPath === undefined && (
          <FormDescription>
            {t(`dialogs:createResource.${holdsEntries(choice.model, catalog) ? 'ownEntriesOfType' : 'entriesOfType'}`, {
              entry,
            })}
          </FormDescription>
        )}
        <FormControl>
          <RowTypeSelect
            value={questions.typeOf(form.values)}
            onChoose={(chosen) => {
              form.setValue('type', chosen)
              form.setValue('keys', NO_KEYS)
            }}
            // The list gives the focus back first.
            onClose={() => queueMicrotask(focusButton)}
            noneLabel={rowsAboveText(questions.above, requirePackage(project, pkg.id), t)}
            defaultOpen={questions.asksFirstForType && questions.entries.length === 1}
          />
        </FormControl>
        {choice?.mountPath !== undefined && <EntriesHint model={choice.model} mountPath={choice.mountPath} />}
        <FormMessage />
      </FormItem>
    </FormField>
  )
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
  const entry = entryNameIn(language, model.location, catalog)
  const names = NameList.formatCapped(t, ids, MAX_NAMED_ENTRIES)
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
