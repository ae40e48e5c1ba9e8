import { AlertDialog as Primitive } from 'radix-ui'
import { useRef, useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { DecisionFooter } from '#ui/kit/dialogs/decision-footer.tsx'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BODY_CLASSES, DIALOG_BOX_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { useFocusReturn } from '#ui/kit/dialogs/use-focus-return.ts'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { isChangedOnDisk } from '#ui/shell/persistence/save-operation-tab.ts'
import { cancelTransition, goOn, type SaveProject, type SaveRefusal, saveAndGoOn } from './transition-answers.ts'
import { type PendingTransition, type SourceSummary, useUnsavedChangesStore } from './unsaved-changes-store.ts'

type UnsavedChangesDialogProps = {
  saveProject: SaveProject
  /** Shows a project and takes in what others have changed in its folder. */
  takeInChanges: (tabId: string) => void
}

/** The one question before a page, a tab or the window is left with something unsaved; stands once in the window. */
export function UnsavedChangesDialog({ saveProject, takeInChanges }: UnsavedChangesDialogProps) {
  const transition = useUnsavedChangesStore((state) => state.pendingTransition)
  const isSaving = useRef(false)
  const firstAnswer = useRef<HTMLButtonElement>(null)
  const focusReturn = useFocusReturn()
  return (
    <Primitive.Root open={transition !== null} onOpenChange={() => isSaving.current || cancelTransition()}>
      <Primitive.Portal>
        <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
        <Primitive.Content
          data-testid="unsaved-changes"
          className={DIALOG_BOX_CLASSES}
          onCloseAutoFocus={focusReturn.onCloseAutoFocus}
          onOpenAutoFocus={(event) => {
            focusReturn.onOpenAutoFocus()
            event.preventDefault()
            firstAnswer.current?.focus()
          }}
        >
          {transition !== null && (
            <Question
              key={transition.kind}
              transition={transition}
              firstAnswer={firstAnswer}
              takeInChanges={takeInChanges}
              save={async () => {
                isSaving.current = true
                try {
                  return await saveAndGoOn(saveProject)
                } finally {
                  isSaving.current = false
                }
              }}
            />
          )}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

type QuestionProps = {
  transition: PendingTransition
  /** What Enter gives. */
  firstAnswer: { current: HTMLButtonElement | null }
  save: () => Promise<readonly SaveRefusal[]>
  takeInChanges: (tabId: string) => void
}

function Question({ transition, firstAnswer, save, takeInChanges }: QuestionProps) {
  const t = useTranslate()
  const [isSaving, setIsSaving] = useState(false)
  const [refusals, setRefusals] = useState<readonly SaveRefusal[]>([])
  const isSlow = useStillBusy(isSaving)
  const { kind, sources } = transition
  const isNavigation = kind === 'navigation'
  // Unfinished entries cannot be saved from outside their editor.
  const canSave = sources.every((source) => source.kind === 'project')
  const { title, hint } = wordQuestion(t, transition)
  // Saved again, it would be refused again.
  const changedOnDisk = refusals.find(({ error }) => isChangedOnDisk(error))

  async function saveAll() {
    setIsSaving(true)
    setRefusals([])
    try {
      setRefusals(await save())
    } finally {
      setIsSaving(false)
    }
  }

  return (
    <>
      <div className="flex flex-col gap-1 px-5 pt-4 pb-4">
        <Primitive.Title className="break-words font-semibold text-lg">{title}</Primitive.Title>
        <Primitive.Description>{hint}</Primitive.Description>
      </div>
      {(sources.length > 1 || !canSave || refusals.length > 0) && (
        <div className={DIALOG_BODY_CLASSES}>
          {(sources.length > 1 || !canSave) && (
            <ul className="flex list-disc flex-col gap-1 pl-5">
              {sources.map((source) => (
                <li key={source.kind === 'project' ? source.tabId : source.sourceId} className="break-words">
                  {nameOf(source)}
                </li>
              ))}
            </ul>
          )}
          {refusals.map((refusal) => (
            <SaveFailure key={refusal.project.tabId} {...refusal} />
          ))}
        </div>
      )}
      <DecisionFooter
        drop={
          <Button variant="destructive" held={isSaving} onClick={goOn} testId="unsaved-discard">
            {t(`common:unsavedTransition.answer.${isNavigation ? 'leave' : 'dontSave'}`)}
          </Button>
        }
      >
        <Primitive.Cancel asChild>
          <Button held={isSaving} ref={canSave ? undefined : firstAnswer}>
            {t(isNavigation ? 'common:unsavedTransition.answer.stay' : 'common:button.cancel')}
          </Button>
        </Primitive.Cancel>
        {canSave && changedOnDisk === undefined && (
          <Button
            variant="primary"
            ref={firstAnswer}
            held={isSaving}
            aria-busy={isSaving}
            onClick={saveAll}
            testId="unsaved-save"
          >
            {t(isSlow ? 'common:save.saving' : 'common:save.unsaved')}
          </Button>
        )}
        {changedOnDisk !== undefined && (
          <Button
            variant="primary"
            autoFocus
            onClick={() => {
              cancelTransition()
              takeInChanges(changedOnDisk.project.tabId)
            }}
            testId="unsaved-take-in"
          >
            {t('common:projectLine.action.changedOnDisk')}
          </Button>
        )}
      </DecisionFooter>
    </>
  )
}

const nameOf = (source: SourceSummary): string => (source.kind === 'project' ? source.name : source.label)

function wordQuestion(t: ReturnType<typeof useTranslate>, { kind, sources }: PendingTransition) {
  if (kind === 'navigation') {
    return { title: t('common:unsavedTransition.leave'), hint: t('common:unsavedTransition.leaveHint') }
  }
  if (sources.some((source) => source.kind === 'entry')) {
    return { title: t('common:unsavedTransition.unfinished'), hint: t('common:unsavedTransition.unfinishedHint') }
  }
  const [first, ...others] = sources.map(nameOf)
  const title =
    others.length === 0
      ? t('common:unsavedTransition.saveProject', { name: first })
      : t('common:unsavedTransition.saveProjects', { number: sources.length })
  return { title, hint: t('common:unsavedTransition.lost') }
}

function SaveFailure({ project, error }: SaveRefusal) {
  const t = useTranslate()
  const { description, items } = useWordError()(error)
  const title = t('common:unsavedTransition.saveFailed', { name: project.name })
  return <StatusAlert severity="error" title={title} description={description} items={items} />
}
