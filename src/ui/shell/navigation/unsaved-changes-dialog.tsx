/*
 * Shows the pending transition of the store as a modal question and passes the answer on to
 * `cancelTransition`, `goOn` or `saveAndGoOn`. It is open exactly while a transition is pending,
 * so these answers close it by clearing the store, not by a call to the dialog. `wordQuestion`
 * picks title, hint and answers from the kinds of the listed sources. When saving is refused the
 * question stays, and `Question` shows the refusals and changes which buttons it offers.
 */
import { AlertDialog as Primitive } from 'radix-ui'
import { useRef, useState } from 'react'
import { joinSentences, NameList } from '#core/messages/name-list.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { Button } from '#ui/kit/button.tsx'
import { DecisionFooter } from '#ui/kit/dialogs/decision-footer.tsx'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BODY_CLASSES, DIALOG_BOX_CLASSES } from '#ui/kit/dialogs/dialog-frame.ts'
import { useFocusReturn } from '#ui/kit/dialogs/use-focus-return.ts'
import { useLateText, useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { isChangedOnDisk } from '#ui/shell/persistence/save-operation-tab.ts'
import {
  cancelTransition,
  goOn,
  type Refusal,
  refusedDrafts,
  type SaveProject,
  saveAndGoOn,
} from './transition-answers.ts'
import { type PendingTransition, type SourceSummary, useUnsavedChangesStore } from './unsaved-changes-store.ts'

type UnsavedChangesDialogProps = {
  saveProject: SaveProject
  /** Shows a project and takes in what others have changed in its folder. */
  takeInChanges: (tabId: string) => void
}

/** The one question before a page, a tab or the window is left with something unsaved; stands once in the window. */
export function UnsavedChangesDialog({ saveProject, takeInChanges }: UnsavedChangesDialogProps) {
  const transition = useUnsavedChangesStore((state) => state.pendingTransition)
  // Holds back Escape and Cancel while a save runs. A ref is enough, as it is only read in a
  // handler; `Question` has its own state for drawing the buttons.
  const isSaving = useRef(false)
  const firstAnswer = useRef<HTMLButtonElement>(null)
  const focusReturn = useFocusReturn()
  // `Question` is keyed by the kind of transition. When a partly failed save shortens the list,
  // the kind stays and so do the refusals just found; a question of another kind starts afresh.
  return (
    <Primitive.Root open={transition !== null} onOpenChange={() => isSaving.current || cancelTransition()}>
      <Primitive.Portal>
        <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
        <Primitive.Content
          {...focusReturn}
          data-testid="unsaved-changes"
          className={DIALOG_BOX_CLASSES}
          onOpenAutoFocus={(event) => {
            focusReturn.onOpenAutoFocus()
            // Without this, Radix would focus Cancel itself. `firstAnswer` is the save button
            // where saving is possible, and Cancel otherwise.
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
                  // The `await` matters: with a bare `return` the `finally` would run at once, and
                  // Escape could cancel while projects are still being written.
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
  save: () => Promise<readonly Refusal[]>
  takeInChanges: (tabId: string) => void
}

function Question({ transition, firstAnswer, save, takeInChanges }: QuestionProps) {
  const t = useTranslate()
  const [isSaving, setIsSaving] = useState(false)
  // Asked once, when the question appears. These refusals are all of the kind "apply", so if there
  // are any, no save button is offered and `found` stays undefined.
  const [known] = useState(() => refusedDrafts(transition))
  const [found, setFound] = useState<readonly Refusal[]>()
  const refusals = found ?? known
  const isSlow = useStillBusy(isSaving)
  const { kind, sources } = transition
  const { title, hint, drop, save: saving } = wordQuestion(t, transition)
  // A single project or draft is already named in the title. A single entry or piece of work is
  // not, so it gets a list even when alone.
  const isListed = sources.length > 1 || sources.some((source) => source.kind === 'entry' || source.kind === 'work')
  // Tried again, both would be refused again.
  const changedOnDisk = refusals.find((refusal) => refusal.kind === 'save' && isChangedOnDisk(refusal.error))
  const isHeld = refusals.some((refusal) => refusal.kind === 'apply')
  // The button that had the focus is gone then.
  const isNewlyHeld = isHeld && found !== undefined
  // A save that failed for another reason than changes on disk leaves the button, so that it can
  // be tried again.
  const canSave = saving !== undefined && changedOnDisk === undefined && !isHeld

  async function saveAll() {
    setIsSaving(true)
    // Clears the alerts of the last try. An empty list, unlike undefined, also keeps `known` from
    // showing again.
    setFound([])
    try {
      setFound(await save())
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
      {(isListed || refusals.length > 0) && (
        <div className={DIALOG_BODY_CLASSES}>
          {isListed && (
            <ul className="flex list-disc flex-col gap-1 pl-5">
              {sources.map((source) => (
                <li key={source.kind === 'project' ? source.tabId : source.sourceId} className="break-words">
                  {nameOf(source)}
                </li>
              ))}
            </ul>
          )}
          {refusals.map((refusal) => (
            <RefusalAlert key={refusal.kind === 'save' ? refusal.project.tabId : refusal.label} refusal={refusal} />
          ))}
        </div>
      )}
      <DecisionFooter
        drop={
          <Button variant="destructive" held={isSaving} onClick={goOn} testId="unsaved-discard">
            {t(drop)}
          </Button>
        }
      >
        <Primitive.Cancel asChild>
          <Button
            key={`${isNewlyHeld}`}
            held={isSaving}
            ref={canSave ? undefined : firstAnswer}
            autoFocus={isNewlyHeld}
          >
            {t(kind === 'navigation' ? 'common:unsavedTransition.answer.stay' : 'common:button.cancel')}
          </Button>
        </Primitive.Cancel>
        {canSave && (
          <Button
            variant="primary"
            ref={firstAnswer}
            held={isSaving}
            aria-busy={isSaving}
            onClick={saveAll}
            testId="unsaved-save"
          >
            {t(isSlow ? 'common:save.saving' : saving)}
          </Button>
        )}
        {changedOnDisk?.kind === 'save' && (
          <Button
            variant="primary"
            autoFocus
            onClick={() => {
              // First, because `requestNavigation` and `requestTabClose` turn down further
              // requests while a question is pending. It also gives a waiting window close its
              // answer, "cancel".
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

type QuestionWording = {
  readonly title: string
  readonly hint: string
  /** The answer that loses what is listed. */
  readonly drop: TextKey
  /** The answer that keeps it; missing where that cannot be done from here. */
  readonly save?: TextKey
}

/**
 * The order of the cases decides. Unfinished entries come before projects and drafts, because they
 * hold drafts back: with one entry and one project there is no `save`, and so no save button.
 */
function wordQuestion(t: Translate, { kind, sources }: PendingTransition): QuestionWording {
  const namesOf = (wanted: SourceSummary['kind']) => sources.filter((source) => source.kind === wanted).map(nameOf)
  const [projects, drafts, entries] = [namesOf('project'), namesOf('draft'), namesOf('entry')]
  const draftNames = NameList.format(t, drafts)
  if (kind === 'navigation') {
    return entries.length === 0
      ? {
          title: t('common:unsavedTransition.applyDraft', { name: draftNames }),
          hint: t('common:unsavedTransition.applyHint'),
          drop: 'common:unsavedTransition.answer.dontApply',
          save: 'common:unsavedTransition.answer.apply',
        }
      : {
          title: t('common:unsavedTransition.leave'),
          hint: t('common:unsavedTransition.leaveHint'),
          drop: 'common:unsavedTransition.answer.leave',
        }
  }
  const drop = 'common:unsavedTransition.answer.dontSave'
  if (entries.length > 0) {
    return { title: t('common:unsavedTransition.unfinished'), hint: t('common:unsavedTransition.unfinishedHint'), drop }
  }
  const workHint = namesOf('work').length > 0 ? [t('common:unsavedTransition.workHint')] : []
  // Only work is left here, as entries have returned above. There is nothing to save, so the one
  // answer besides Cancel is to close.
  if (projects.length + drafts.length === 0) {
    return { title: t('common:unsavedTransition.work'), hint: joinSentences(t, workHint), drop: 'common:button.close' }
  }
  // Projects take the title before drafts. One project and one draft ask about the project by
  // name, and the draft appears in the list; three projects give their number; drafts are named
  // only when there is no project.
  const [name, ...others] = projects
  const title =
    name === undefined
      ? t('common:unsavedTransition.saveDraft', { name: draftNames })
      : others.length === 0
        ? t('common:unsavedTransition.saveProject', { name })
        : t('common:unsavedTransition.saveProjects', { number: projects.length })
  const hint = joinSentences(t, [t('common:unsavedTransition.lost'), ...workHint])
  return { title, hint, drop, save: 'common:save.unsaved' }
}

function RefusalAlert({ refusal }: { refusal: Refusal }) {
  const t = useTranslate()
  const wordError = useWordError()
  const sayNow = useLateText()
  if (refusal.kind === 'apply') {
    const title = t('common:unsavedTransition.applyRefused', { name: refusal.label })
    // Reasons are functions, so they are turned into text before the `Set` compares them. Two
    // unfinished entries with the same label then give one item instead of two.
    return <StatusAlert severity="error" title={title} items={[...new Set(refusal.reasons.map(sayNow))]} />
  }
  const { description, items } = wordError(refusal.error)
  const title = t('common:unsavedTransition.saveFailed', { name: refusal.project.name })
  return <StatusAlert severity="error" title={title} description={description} items={items} />
}
