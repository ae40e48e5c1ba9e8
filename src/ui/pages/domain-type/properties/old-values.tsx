import { useState } from 'react'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

type OldValuesProps = {
  readonly finding: Finding | undefined
  /** Whose rows have the values. */
  readonly packageId: PackageId
  readonly type: PackageTypeKey
  readonly typeName: string
  readonly isEditable: boolean
}

export const isOfOldValues = ({ family, source }: Finding): boolean =>
  family === 'typeIssue' && source.kind === 'valuesOfAbsentProperties'

/** Values that no declaration reads any more keep the rows from being sent. */
export function OldValues({ finding, packageId, type, typeName, isEditable }: OldValuesProps) {
  const t = useTranslate()
  const { findingText } = useFindingWording()
  const { errorLine } = useErrorWording()
  const { removeOldValues } = useDomainTypeCommands(packageId)
  const [isAsking, setIsAsking] = useState(false)
  if (finding === undefined) return null
  return (
    <>
      <StatusAlert
        severity={finding.tier === 'notice' ? 'info' : finding.tier}
        title={findingText(finding).fact}
        {...(isEditable && {
          action: {
            label: t('pages:domainTypeEditor.oldValues.remove'),
            onSelect: () => setIsAsking(true),
            testId: 'remove-old-values',
          },
        })}
        testId="old-values"
      />
      <ConfirmationDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('pages:domainTypeEditor.oldValues.title')}
        description={t('pages:domainTypeEditor.oldValues.description', { name: typeName })}
        targetKey={type.domainTypeId}
        testId="remove-old-values-dialog"
        confirmTestId="remove-old-values-confirm"
        onConfirm={() => Result.mapError(removeOldValues(type), errorLine)}
      >
        <p className="text-muted">{t('dialogs:impactList.cannotBeUndone')}</p>
      </ConfirmationDialog>
    </>
  )
}
