import { useEffect, useRef } from 'react'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { QuietInput } from '#ui/kit/fields/quiet-field.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { isDialogOpen } from '#ui/shell/navigation/shortcuts.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { useDomainTypeCommands } from './use-domain-type-commands.ts'

type TypeNameProps = { packageId: PackageId; typeId: DomainTypeId; name: string; isExtension: boolean }

/** The name in the header of the page, where it is changed; F2 goes there. */
export function TypeName({ packageId, typeId, name, isExtension }: TypeNameProps) {
  const t = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  const { errorLine } = useErrorWording()
  const namesOf = usePackageNameList()
  const { updateDomainType } = useDomainTypeCommands(packageId)
  const { refusal, drop, fieldProps } = useDraftField({
    value: name,
    commit(typed) {
      const outcome = updateDomainType(typeId, { name: typed })
      if (outcome.kind === 'failure') return errorLine(outcome.error)
      const { followers } = outcome.value
      if (followers.length > 0) {
        showSuccess((t) => t('pages:domainTypeEditor.alsoRenamed', { packages: namesOf(followers) }))
      }
      return undefined
    },
  })
  useUnfinishedEntry({ label: `${name}: ${fieldProps.value}`, isUnfinished: refusal !== undefined, discard: drop })
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'F2' || event.defaultPrevented || isDialogOpen()) return
      event.preventDefault()
      input.current?.select()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
  return (
    <QuietInput
      {...fieldProps}
      ref={input}
      aria-label={t('pages:domainTypeEditor.name')}
      {...(isExtension && { title: t('pages:domainTypeEditor.extensionNameHint') })}
      refusal={refusal}
      fitsText
      testId="domain-type-name"
    />
  )
}
