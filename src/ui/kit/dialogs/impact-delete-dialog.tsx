/*
 * Asks for confirmation of a deletion and shows what an impact check has found. The caller runs
 * the check and passes its state in; once that is ready, `sectionsOf` turns the result into
 * sections. One blocking section disables the confirm button, and following a link asks the caller
 * to close the dialog.
 */
import type { ComponentProps } from 'react'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ConfirmationDialog, type ImpactCheck } from './confirmation-dialog.tsx'
import { type ImpactSection, ImpactSections, refusesDeletion } from './impact-blocks.tsx'

type ImpactDeleteDialogProps<Impact> = Pick<
  ComponentProps<typeof ConfirmationDialog>,
  'onOpenChange' | 'title' | 'description' | 'testId' | 'confirmTestId' | 'targetKey' | 'onConfirm'
> & {
  impactCheck: ImpactCheck<Impact>
  /** What is to be told of the impact; nothing when the deletion concerns nothing else. */
  sectionsOf: (impact: Impact) => readonly ImpactSection[]
  /**
   * Gets the same impact that the sections were made from.
   */
  onDeleted?: (impact: Impact) => void
}

/** Names what goes and what breaks before anything is deleted. Open as long as it is mounted. */
export function ImpactDeleteDialog<Impact>({
  impactCheck,
  sectionsOf,
  onDeleted,
  ...props
}: ImpactDeleteDialogProps<Impact>) {
  const t = useTranslate()
  // Empty until the check is ready, so `isRefused` is false until then. Empty afterwards means
  // that nothing else is concerned, which is why the message for it also asks for `ready`.
  const sections = impactCheck.kind === 'ready' ? sectionsOf(impactCheck.impact) : []
  const isRefused = refusesDeletion(sections)
  return (
    <ConfirmationDialog
      {...props}
      open
      confirmDisabled={isRefused}
      impact={{
        check: impactCheck,
        loadingMessage: t('dialogs:impactList.checking'),
        failedTitle: t('dialogs:impactList.checkFailed'),
      }}
      onConfirmed={() => impactCheck.kind === 'ready' && onDeleted?.(impactCheck.impact)}
    >
      {impactCheck.kind === 'ready' && (
        <div data-testid="deletion-impact-summary" className="flex flex-col gap-4">
          {sections.length === 0 && <p>{t('dialogs:impactList.none')}</p>}
          <ImpactSections sections={sections} onFollow={() => props.onOpenChange(false)} />
        </div>
      )}
      {!isRefused && <p className="text-muted">{t('dialogs:impactList.cannotBeUndone')}</p>}
    </ConfirmationDialog>
  )
}
