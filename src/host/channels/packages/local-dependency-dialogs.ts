/*
 * Turns missing read grants into native dialogs and records a grant for each folder the user
 * agrees to. The opening flow asks once about the whole list, then grants package by package, and
 * falls into a further dialog where a folder is refused. The saving flow opens a picker straight
 * away and leaves a refusal to its caller. All dialogs go through two helpers that check the
 * request before and after waiting, and all grants go through one helper that turns a failure into
 * a value, so the flows can branch on it.
 */
import type { Translate } from '#core/messages/translator.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import type { HandlerContext } from '#host/channels/handler-context.ts'
import type { FolderQuestions } from '#host/channels/projects/project-services.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import {
  type LocalDependencyGrants,
  localDependencyRefusalOf,
  type MissingGrant,
  type PackageSelection,
} from '#host/packages/local-dependency-grants.ts'
import type { MessageBox, NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'

type FolderQuestionServices = {
  readonly dialogs: NativeDialogs
  readonly grants: Pick<LocalDependencyGrants, 'grantSelectedPackage'>
  textFor(window: ShellWindow): Translate
}

/**
 * Derived from the interface, so the answers used here cannot drift from what callers of the
 * questions expect.
 */
type OpenAnswer = Awaited<ReturnType<FolderQuestions['requestReadGrants']>>

/** Asks about the packages that a project uses from other folders. No dialog follows once the page has gone. */
export function createFolderQuestions({ dialogs, grants, textFor }: FolderQuestionServices): FolderQuestions {
  // The caller lists only the answers that mean something. The cancel button is appended last, so
  // its index equals the number of answers: with two answers the buttons are 0, 1 and cancel at 2.
  async function askWith<Answer>(
    { window, assertCurrent }: HandlerContext,
    box: Pick<MessageBox, 'title' | 'message' | 'detail'>,
    answers: readonly (readonly [button: string, answer: Answer])[],
    cancelled: Answer,
  ): Promise<Answer> {
    assertCurrent()
    const button = await dialogs.messageBox({
      ...box,
      window,
      type: 'warning',
      buttons: [...answers.map(([text]) => text), textFor(window)('dialogs:native.cancel')],
      defaultButton: 0,
      cancelButton: answers.length,
    })
    // The user may take any time to answer, so the request is checked again before the answer can
    // lead to a grant or to another dialog.
    assertCurrent()
    // The cancel index lies one past the answers, so the lookup gives undefined and falls back to
    // the cancelled value. With one answer, button 1 does this.
    return answers[button]?.[1] ?? cancelled
  }

  async function pickFolder(
    { window, assertCurrent }: HandlerContext,
    packageId: string,
    message: string,
  ): Promise<string | null> {
    assertCurrent()
    const title = textFor(window)('dialogs:localDependency.pickTitle', { packageId })
    // Only existing folders make sense here, since the dependency has to be in there already.
    const path = await dialogs.pickFolder({ window, title, message, canCreate: false })
    assertCurrent()
    return path
  }

  /** What is wrong with the folder; nothing when it may be read now. */
  async function refusalOf(
    { assertCurrent }: HandlerContext,
    selection: Omit<PackageSelection, 'assertCurrent'>,
  ): Promise<{ readonly error: unknown } | undefined> {
    // The error is wrapped in an object, so that even a thrown undefined counts as a refusal and
    // differs from success.
    try {
      await grants.grantSelectedPackage({ ...selection, assertCurrent })
      assertCurrent()
      return undefined
    } catch (error) {
      // When the check itself is what failed, it throws again here and leaves the function.
      // Without this line an ended request would look like a refused folder and bring up another
      // dialog.
      assertCurrent()
      return { error }
    }
  }

  // Repeats picking and granting until a folder is accepted, the picker is cancelled, or the user
  // gives up after a refusal. Only the answer to pick again goes round once more.
  async function pickMovedDependency(
    context: HandlerContext,
    projectRoot: string,
    { packageId, path }: MissingGrant,
  ): Promise<OpenAnswer> {
    const t = textFor(context.window)
    for (;;) {
      const message = t('dialogs:localDependency.pickMovedMessage', { packageId, path })
      const selectedPath = await pickFolder(context, packageId, message)
      if (selectedPath === null) return 'cancelled'
      const refusal = await refusalOf(context, { projectRoot, packageId, selectedPath })
      if (refusal === undefined) return 'granted'
      const answer = await askAfterRefusedSelection(context, packageId, selectedPath, refusal.error)
      if (answer !== 'pickAgain') return answer
    }
  }

  // Shows the refused path with the reason. Closing this dialog cancels the whole opening, whereas
  // opening without the package is a choice of its own.
  function askAfterRefusedSelection(
    context: HandlerContext,
    packageId: string,
    path: string,
    error: unknown,
  ): Promise<'pickAgain' | 'openWithout' | 'cancelled'> {
    const t = textFor(context.window)
    const selected = t('dialogs:localDependency.selectionRefusal.selected', { path })
    const box = {
      title: t('dialogs:localDependency.selectionRefusal.title'),
      message: t('dialogs:localDependency.selectionRefusal.message', { packageId }),
      detail: `${selected}\n\n${formatSelectionRefusal(t, packageId, error)}`,
    }
    // The order matters: the first entry is the default button, so pressing it leads back to the
    // picker.
    const answers = [
      [t('dialogs:localDependency.pickAgain'), 'pickAgain'],
      [t('dialogs:localDependency.openWithout'), 'openWithout'],
    ] as const
    return askWith(context, box, answers, 'cancelled')
  }

  // Offers no second picker, because a package that is not marked as moved is expected at exactly
  // the path that was just refused.
  function askOpenWithoutMissingDependency(
    context: HandlerContext,
    { packageId, path }: MissingGrant,
  ): Promise<OpenAnswer> {
    const t = textFor(context.window)
    const location = t('dialogs:localDependency.notFound.location', { path })
    const remedy = t('dialogs:localDependency.notFound.remedy', { packageId })
    const box = {
      title: t('dialogs:localDependency.notFound.title'),
      message: t('dialogs:localDependency.notFound.message', { packageId }),
      detail: `${location}\n\n${remedy}`,
    }
    return askWith(context, box, [[t('dialogs:localDependency.openWithout'), 'openWithout']], 'cancelled')
  }

  return {
    // One question covers the whole list, but the grants follow one at a time. The first package
    // that does not end in a grant decides the answer and leaves the later ones untried; grants
    // made before it are not taken back here.
    async requestReadGrants(context, projectRoot, missing) {
      const t = textFor(context.window)
      const box = {
        title: t('dialogs:localDependency.readGrant.title'),
        message: t('dialogs:localDependency.readGrant.message'),
        detail: formatReadGrantDetail(t, missing),
      }
      const answers = [
        [t('dialogs:localDependency.allowAndOpen'), 'granted'],
        [t('dialogs:localDependency.openWithout'), 'openWithout'],
      ] as const
      const answer = await askWith<OpenAnswer>(context, box, answers, 'cancelled')
      if (answer !== 'granted') return answer
      for (const grant of missing) {
        const granted = await grantReading(context, projectRoot, grant)
        if (granted !== 'granted') return granted
      }
      return 'granted'
    },

    async pickDependencyForSave(context, projectRoot, { packageId, path, selection }) {
      const message = textFor(context.window)('dialogs:localDependency.pickForSaveMessage', { packageId })
      const selectedPath = await pickFolder(context, packageId, message)
      if (selectedPath === null) return false
      // An exact selection must match the recorded path, so that path goes along as a condition.
      // Otherwise the property is absent and the picked folder is judged without it.
      const expected = selection === 'exact' ? { expectedPath: path } : {}
      const refusal = await refusalOf(context, { projectRoot, packageId, selectedPath, ...expected })
      // False is kept for a picker that was closed. A refused folder surfaces as the original
      // error instead, so the caller can tell the two apart.
      if (refusal !== undefined) throw refusal.error
      return true
    },
  }

  // Hoisted, so the methods returned above can call it.
  async function grantReading(context: HandlerContext, projectRoot: string, grant: MissingGrant): Promise<OpenAnswer> {
    if (grant.selection === 'moved') return pickMovedDependency(context, projectRoot, grant)
    const { packageId, path } = grant
    // The user has already agreed to this path in the first dialog, so it serves as both selection
    // and expectation and no picker opens.
    const refusal = await refusalOf(context, { projectRoot, packageId, selectedPath: path, expectedPath: path })
    return refusal === undefined ? 'granted' : askOpenWithoutMissingDependency(context, grant)
  }
}

/**
 * Sorts by package id, then by path where ids are equal, so the text does not depend on the order
 * in which the grants were found. The sort works on a copy and leaves the caller's list alone.
 */
function formatReadGrantDetail(t: Translate, missing: readonly MissingGrant[]): string {
  const packages = missing
    .toSorted((a, b) => a.packageId.localeCompare(b.packageId) || a.path.localeCompare(b.path))
    .map(({ packageId, path }) => t('dialogs:localDependency.readGrant.packageItem', { packageId, path }))
  return [
    [t('dialogs:localDependency.readGrant.packagesHeading'), ...packages].join('\n'),
    t('dialogs:localDependency.readGrant.grantScope'),
    t('dialogs:localDependency.readGrant.openWithoutEffect'),
  ].join('\n\n')
}

/**
 * Goes from the most specific explanation to the least: a known refusal with its own text, then
 * denied access, then the raw error text with advice on which folder to pick.
 */
function formatSelectionRefusal(t: Translate, packageId: string, error: unknown): string {
  const refusal = localDependencyRefusalOf(packageId, error)
  // The code is part of the message key, so each refusal code needs a text under this prefix.
  if (refusal !== undefined) return t(`dialogs:localDependency.refusal.${refusal.code}`, refusal.params)
  if (fileFailureKindOf(error) === 'accessDenied') {
    return t('dialogs:localDependency.selectionRefusal.directoryUnreadable')
  }
  return `${errorText(error)}\n${t('dialogs:localDependency.selectionRefusal.pickPackageDirectory', { packageId })}`
}
