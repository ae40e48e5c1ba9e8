import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { PageName } from '#ui/pages/package/page-name.tsx'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { useDomainTypeCommands } from './use-domain-type-commands.ts'

type TypeNameProps = { packageId: PackageId; typeId: DomainTypeId; name: string; isExtension: boolean }

/** The name of a type, which extensions in other packages may follow. */
export function TypeName({ packageId, typeId, name, isExtension }: TypeNameProps) {
  const t = useTranslate()
  const { errorLine } = useErrorWording()
  const namesOf = usePackageNameList()
  const { updateDomainType } = useDomainTypeCommands(packageId)
  return (
    <PageName
      label={t('pages:domainTypeEditor.name')}
      name={name}
      hint={isExtension ? t('pages:domainTypeEditor.extensionNameHint') : undefined}
      rename={(typed) => {
        const outcome = updateDomainType(typeId, { name: typed })
        if (outcome.kind === 'failure') return errorLine(outcome.error)
        const { followers } = outcome.value
        if (followers.length > 0) {
          showSuccess(t('pages:domainTypeEditor.alsoRenamed', { packages: namesOf(followers) }))
        }
        return undefined
      }}
      testId="domain-type-name"
    />
  )
}
