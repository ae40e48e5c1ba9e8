import { z } from 'zod'
import { importDomainType } from '#core/editing/domain-type/commands/import-domain-type.ts'
import { extendableTypes } from '#core/editing/domain-type/views/extendable-types.ts'
import { languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormChoiceField } from '#ui/kit/fields/form-choice-field.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useShowType } from './use-show-type.ts'

/** Asks which type of another package is to be extended. The extension is called like what it builds on. */
export function ExtendTypeDialog({ request, onClose }: PackageDialogProps<'extendDomainType'>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const nameOf = usePackageDisplayNameLookup()
  const { project, pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const showType = useShowType()
  const options = extendableTypes(project, pkg).map(({ pkg: source, domainType }) => ({
    value: `${source.id}/${domainType.id}`,
    label: domainType.name,
    description: [
      labelBeside(domainType.name, domainType.localizedDisplay.texts, language),
      nameOf(source.id) ?? source.name,
    ]
      .filter(Boolean)
      .join(' · '),
  }))
  return (
    <FormDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:extendType.title')}
      description={t('dialogs:extendType.description')}
      testId="extend-type-dialog"
      submitTestId="extend-type-submit"
      submitLabel={t('dialogs:extendType.submit')}
      schema={z.object({ type: z.string().min(1, t('dialogs:extendType.missing')) })}
      defaultValues={{ type: '' }}
      onSubmit={({ type }, { refuse }) => {
        const [directSourcePackageId = '', directSourceTypeId = ''] = type.split('/')
        const id = DomainTypeId.generate()
        const made = run(importDomainType({ id, directSourcePackageId, directSourceTypeId }), { silent: true })
        return made.kind === 'failure' ? refuse(made.error) : made.value
      }}
      onSuccess={request.onExtended ?? showType}
      fields={(form) => (
        <FormChoiceField
          form={form}
          name="type"
          label={t('dialogs:extendType.label')}
          options={options}
          placeholder={t('dialogs:extendType.placeholder')}
          searchPlaceholder={t('dialogs:extendType.search')}
          emptyText={t('dialogs:extendType.noResults')}
          testId="extended-type"
        />
      )}
    />
  )
}
