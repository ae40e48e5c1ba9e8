import { Link2 } from 'lucide-react'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { InactiveAlias } from '#core/model/domain-types/properties/overlay-aliases.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useReferenceRepair } from '#ui/pages/package/use-reference-repair.ts'
import { usePackageDisplayNameLookup, usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { DomainTypeEditorModel } from './editor-model.ts'
import { useDomainTypeCommands } from './use-domain-type-commands.ts'

type OverlayHeaderProps = { model: DomainTypeEditorModel; isEditable: boolean }

/** What a type extends, and what is odd about that. Nothing for a type that extends none. */
export function OverlayHeader({ model: { packageId, typeId, extension, findings }, isEditable }: OverlayHeaderProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const namesOf = usePackageNameList()
  const { findingLine, findingText } = useFindingWording()
  const repairReference = useReferenceRepair()
  const { renameInheritedProperty } = useDomainTypeCommands(packageId)
  if (extension === undefined) return null
  const { source, inactiveAliases, competingPackages } = extension
  const lost = findings.find(({ source: issue }) => 'kind' in issue && issue.kind === 'overlaySourceUnresolved')
  const repair = lost && repairReference(lost)
  // The button says what to do.
  const lostText = lost && (repair === undefined ? findingLine(lost) : findingText(lost).fact)
  function clear(id: InactiveAlias['sourcePropertyId']) {
    const outcome = renameInheritedProperty(typeId, id, null)
    if (outcome.kind === 'failure') showError(outcome.error)
  }
  return (
    <div data-testid="overlay-header" className="flex flex-col gap-2 border-border border-b px-4 py-2">
      {source === undefined ? (
        <StatusAlert severity="error" title={lostText ?? t('pages:domainTypeEditor.sourceInfoLost')} action={repair} />
      ) : (
        <p className="flex items-center gap-2 text-muted">
          <Link2 aria-hidden="true" className="size-4" />
          {t('pages:domainTypeEditor.sourceInfo', {
            name: source.typeName,
            alias: nameOf(source.packageId) ?? source.packageName,
          })}
        </p>
      )}
      {inactiveAliases.length > 0 && (
        <StatusAlert
          severity="warning"
          title={t('pages:domainTypeEditor.issues.inactiveInheritedAlias.title')}
          lines={inactiveAliases.map((alias) => ({
            text: inactiveAliasText(t, alias),
            action: isEditable
              ? {
                  label: t('common:button.clear'),
                  name: t('pages:domainTypeEditor.issues.inactiveInheritedAlias.clear', { aliasName: alias.aliasName }),
                  onSelect: () => clear(alias.sourcePropertyId),
                }
              : undefined,
          }))}
          testId="inactive-inherited-aliases"
        />
      )}
      {competingPackages.length > 0 && (
        <StatusAlert
          severity="warning"
          title={t('pages:domainTypeEditor.issues.diamondOverrideAmbiguous', { packages: namesOf(competingPackages) })}
        />
      )}
    </div>
  )
}

function inactiveAliasText(t: Translate, alias: InactiveAlias): string {
  const { aliasName, reason, sourcePropertyId } = alias
  switch (reason) {
    case 'replacedByDeclaration': {
      const { declarationName } = alias
      return t('pages:domainTypeEditor.issues.inactiveInheritedAlias.replacedByDeclaration', {
        aliasName,
        declarationName,
      })
    }
    case 'sameAsSourceName':
      return t('pages:domainTypeEditor.issues.inactiveInheritedAlias.sameAsSourceName', { aliasName })
    case 'nameTaken':
      return t('pages:domainTypeEditor.issues.inactiveInheritedAlias.nameTaken', { aliasName })
    case 'sourcePropertyMissing':
      return t('pages:domainTypeEditor.issues.inactiveInheritedAlias.sourcePropertyMissing', {
        aliasName,
        sourceProperty: formatUnresolvedId(t, sourcePropertyId),
      })
  }
}
