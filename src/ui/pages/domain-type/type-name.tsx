import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { PageName } from '#ui/pages/package/page-name.tsx'
import { latePackageNames } from '#ui/shell/hooks/package-display-names.ts'
import { useDomainTypeCommands } from './use-domain-type-commands.ts'

type TypeNameProps = { packageId: PackageId; typeId: DomainTypeId; name: string; isExtension: boolean }

/** The name of a type, which extensions in other packages may follow. */
export function TypeName({ packageId, typeId, name, isExtension }: TypeNameProps) {
  const t = useTranslate()
  const { updateDomainType } = useDomainTypeCommands(packageId)
  return (
    <PageName
      label={t('pages:domainTypeEditor.name')}
      name={name}
      hint={isExtension ? t('pages:domainTypeEditor.extensionNameHint') : undefined}
      rename={(typed) => {
        const outcome = updateDomainType(typeId, { name: typed })
        if (outcome.kind === 'failure') return refusalOf(outcome)
        const { followers } = outcome.value
        if (followers.length > 0) {
          const packages = latePackageNames(followers)
          showSuccess((now, words) => now('pages:domainTypeEditor.alsoRenamed', { packages: packages(now, words) }))
        }
        return undefined
      }}
      testId="domain-type-name"
    />
  )
}
