import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import type { EditedResource } from '#core/editing/resources/edited-fields.ts'
import { fieldOfFinding } from '#core/messages/findings/finding-fields.ts'
import { modelNameIn } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { Button } from '#ui/kit/button.tsx'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { focusFallback, takeFreeFocus, useOnceGone } from '#ui/kit/dialogs/use-focus-return.ts'
import { useToastsAbove } from '#ui/kit/notices/toaster.tsx'
import { showWarning } from '#ui/kit/notices/toasts.tsx'
import { MenuItem } from '#ui/kit/popups/menu.tsx'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { type PackageDialogRequest, useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { isRequestAnswered } from '#ui/pages/package/package-dialogs.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useReferenceRepair } from '#ui/pages/package/use-reference-repair.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'
import {
  applyEntries,
  flushEntriesOfPage,
  type UnsavedSource,
  unfinishedEntries,
  useUnsavedChangesStore,
} from '#ui/shell/navigation/unsaved-changes-store.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { FieldEditsContext } from './field-edits.ts'
import { FieldGuide } from './field-guide.ts'
import { FieldPage } from './field-page.tsx'
import { useFindingGroups } from './use-finding-groups.ts'
import type { ResourceDraft } from './use-resource-draft.ts'
import type { ResourceFindings } from './use-resource-findings.ts'

type ResourceFrameProps<Resource extends EditedResource, Problem extends object> = {
  draft: ResourceDraft<Resource, Problem>
  subject: ProblemSubject
  findings: ResourceFindings
  /** The way to mend findings that no field of the page mends. The same function as long as it does the same. */
  mend?: (finding: Finding) => (() => void) | undefined
  /** What can be done about a finding at once. The same function as long as it does the same. */
  repair?: (finding: Finding) => DiagnosticLine['action']
  deletion: PackageDialogRequest
  /** The sections, whose rows are `FieldRow`s. */
  children: ReactNode
  testId: string
}

/** What surrounds the sections of every page of a resource: header, findings, and what becomes of the draft. */
export function ResourceFrame<Resource extends EditedResource, Problem extends object>(
  props: ResourceFrameProps<Resource, Problem>,
) {
  const { draft, subject, findings, mend, repair, deletion, children, testId } = props
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { label } = draft
  const ask = useAskFor()
  const hasUnfinished = useUnsavedChangesStore(hasUnfinishedEntry)
  const [guide] = useState(() => new FieldGuide())
  const repairReference = useReferenceRepair()
  const repairAny = useCallback(
    (finding: Finding) => repair?.(finding) ?? repairReference(finding),
    [repair, repairReference],
  )
  const { groups, ofFields } = useFindingGroups(draft, { subject, findings, guide, mend, repair: repairAny })
  const modelText = modelNameIn(language, draft.resource.location, catalog)
  useLeaveWhenGone(draft)
  return (
    <>
      <FieldPage
        title={label}
        note={label.includes(modelText) ? '' : modelText}
        actions={
          isEditable && (draft.isDirty || hasUnfinished) && draft.deletion === undefined ? (
            <DraftButtons draft={draft} findings={findings} guide={guide} />
          ) : undefined
        }
        menu={
          isEditable && isRequestAnswered(deletion.kind) ? (
            <MenuItem destructive onSelect={() => ask(deletion)} testId="delete-resource">
              {t('pages:resource.delete')}
            </MenuItem>
          ) : undefined
        }
        groups={groups}
        ofFields={ofFields}
        guide={guide}
        scrollKey={`resource.${draft.resource.id}`}
        testId={testId}
        headerTestId="resource-header"
      >
        <FieldEditsContext value={draft.fieldEdits}>{children}</FieldEditsContext>
      </FieldPage>
      {draft.deletion !== undefined && draft.isDirty && <DeletedLine draft={draft} />}
    </>
  )
}

type DraftButtonsProps = {
  draft: Pick<ResourceDraft<EditedResource, object>, 'label' | 'onShowRefusal'>
  findings: ResourceFindings
  guide: FieldGuide
}

/** "Apply" is never switched off: while the draft is refused it leads to the first reason. */
function DraftButtons({ draft: { label, onShowRefusal }, findings: { refusals, failure }, guide }: DraftButtonsProps) {
  const t = useTranslate()
  const [isLeading, setIsLeading] = useState(false)
  const hasUnfinished = useUnsavedChangesStore(hasUnfinishedEntry)
  const reason = refusals.map(fieldOfFinding).find((field) => field !== undefined)
  // The reasons may still be on their way when somebody asks for them.
  useEffect(() => {
    if (!isLeading || reason === undefined) return
    setIsLeading(false)
    queueMicrotask(() => guide.show(reason))
  }, [isLeading, reason, guide])
  useEffect(() => onShowRefusal(() => setIsLeading(true)), [onShowRefusal])
  const onceGone = useOnceGone(() => takeFreeFocus(focusFallback()))
  function apply() {
    const held = applyEntries(flushEntriesOfPage())
    if (held.length === 0) return
    const [said] = held.flatMap(({ reasons }) => reasons)
    const isOfNoField = reason === undefined && (refusals.length > 0 || failure !== undefined)
    if (hasUnfinishedEntry(useUnsavedChangesStore.getState())) guide.showUnfinished()
    else if (isOfNoField && said !== undefined) showWarning(said)
    else setIsLeading(true)
  }
  return (
    <>
      <DiscardButton label={label} variant="quiet" testId="discard-draft" />
      <Button
        ref={onceGone}
        size="small"
        title={t('pages:resource.applyHint')}
        aria-disabled={refusals.length > 0 || failure !== undefined || hasUnfinished}
        onClick={apply}
        testId="apply-draft"
      >
        {t('pages:resource.apply')}
      </Button>
    </>
  )
}

type DiscardButtonProps = { label: string; isDeleted?: boolean; variant?: 'quiet'; testId: string }

function DiscardButton({ label, isDeleted = false, variant, testId }: DiscardButtonProps) {
  const t = useTranslate()
  const [isAsking, setIsAsking] = useState(false)
  return (
    <>
      <Button variant={variant} size="small" onClick={() => setIsAsking(true)} testId={testId}>
        {t('pages:resource.discard')}
      </Button>
      <ConfirmationDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('pages:resource.discardTitle', { name: label })}
        description={t('pages:resource.discardDescription', { context: isDeleted ? 'deleted' : undefined })}
        confirmLabel={t('pages:resource.discard')}
        onConfirm={discardEntries}
        targetKey={label}
        testId="discard-draft-dialog"
        confirmTestId="confirm-discard"
      />
    </>
  )
}

const hasUnfinishedEntry = ({ registeredSources }: { readonly registeredSources: readonly UnsavedSource[] }) =>
  unfinishedEntries(registeredSources).length > 0

function discardEntries(): void {
  for (const { discard } of flushEntriesOfPage()) discard()
}

type DeletedLineProps = {
  draft: Pick<ResourceDraft<EditedResource, object>, 'label' | 'deletion' | 'createAgain' | 'onShowRefusal'>
}

/** Others have deleted the resource, but not the draft. */
function DeletedLine({ draft: { label, deletion, createAgain, onShowRefusal } }: DeletedLineProps) {
  const t = useTranslate()
  const line = useRef<HTMLDivElement>(null)
  // The deletion came with a toast.
  useToastsAbove(line)
  useEffect(() => onShowRefusal(() => line.current?.querySelector('button')?.focus()), [onShowRefusal])
  return (
    <div
      ref={line}
      role="alert"
      data-testid="resource-deleted"
      className="flex shrink-0 flex-wrap items-center gap-2 border-border border-t bg-surface px-4 py-2"
    >
      <span className="min-w-0 flex-1 break-words">{t('pages:resource.deleted', { name: label })}</span>
      {deletion === 'canCreateAgain' && (
        <Button
          variant="primary"
          size="small"
          onClick={() => {
            const [refusal] = createAgain() ?? []
            if (refusal !== undefined) showWarning(refusal)
          }}
          testId="create-again"
        >
          {t('pages:resource.createAgain')}
        </Button>
      )}
      <DiscardButton label={label} isDeleted testId="discard-deleted" />
    </div>
  )
}

/** Without its resource and without a draft the page is about nothing. */
function useLeaveWhenGone({ deletion, isDirty }: Pick<ResourceDraft<EditedResource, object>, 'deletion' | 'isDirty'>) {
  const { pkg } = usePackagePage()
  const { notifyMissing } = useRouteErrorNavigation(pkg.id)
  const isGone = deletion !== undefined && !isDirty
  useEffect(() => {
    if (isGone) notifyMissing('resource')
  }, [isGone, notifyMissing])
}
