/*
 * Shows the card for a project that did not open: a title, the explanation, any damaged files, a
 * hint, and the buttons that lead on. The error is first worked into lines, and the same lines
 * feed both the display and the copied text, so the two agree. Which buttons appear depends on
 * what the failure carries, not on the kind of error. The card keeps no state of its own about the
 * failure; retrying, removing and closing are left to the callbacks of its parent.
 */
import { X } from 'lucide-react'
import { useId } from 'react'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { Button } from '#ui/kit/button.tsx'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { STATUS_TOKENS } from '#ui/kit/status/status-tokens.ts'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { copyToClipboard } from '#ui/shell/notices/copy-to-clipboard.ts'
import { type DamagedFile, damagedFiles } from '#ui/shell/persistence/damaged-files.ts'
import { resolveLoadErrorHint } from '#ui/shell/persistence/load-error-hint.ts'
import type { OpenFailure } from './project-openings.tsx'

type OpenFailureCardProps = {
  readonly failure: OpenFailure
  /**
   * True while the failed project's path is among the openings under way, so it also holds when
   * the same project is opened from its row in the list.
   */
  readonly isRetrying: boolean
  readonly onRetry: () => void
  readonly onOpenOther: () => void
  readonly onRemoveRecent: (recentProjectId: string) => void
  readonly onClose: () => void
}

/** Why a project did not open and what to do, to be read and copied in peace. */
export function OpenFailureCard(props: OpenFailureCardProps) {
  const { failure, isRetrying, onRetry, onOpenOther, onRemoveRecent, onClose } = props
  // These choose the buttons. With a selection there is "try again"; without one the user is
  // offered another folder instead. A goneRecentId adds the removal from the list, and since such
  // a failure comes without a selection, removal and another folder then stand side by side.
  const { error, project, selection, goneRecentId } = failure
  const t = useTranslate()
  const titleId = useId()
  // The button is held as soon as isRetrying is true, but its label follows isSlow.
  const isSlow = useStillBusy(isRetrying)
  const title =
    project === undefined ? t('pages:welcome.openFailure.titleUnnamed') : t('pages:welcome.openFailure.title', project)
  const lines = useFailureLines(error)
  const { icon: Icon, text } = STATUS_TOKENS.error
  return (
    <section
      role="alert"
      aria-labelledby={titleId}
      data-testid="open-failure"
      className="flex flex-col gap-3 rounded-lg border border-destructive/35 bg-destructive/6 py-3 pr-2 pl-3"
    >
      <div className="flex items-start gap-2">
        <Icon aria-hidden="true" className={`mt-0.5 size-4 shrink-0 ${text}`} />
        <div className="flex min-w-0 flex-1 select-text flex-col gap-2">
          <div>
            <h2 id={titleId} className="wrap-anywhere font-semibold">
              {title}
            </h2>
            {project !== undefined && <p className="wrap-anywhere text-muted text-sm">{project.path}</p>}
          </div>
          {lines.description !== undefined && <p className="wrap-anywhere whitespace-pre-line">{lines.description}</p>}
          {lines.items.length > 0 && (
            <ErrorDetailList details={lines.items} className="wrap-anywhere gap-1.5 whitespace-pre-line" />
          )}
          {lines.damaged.length > 0 && (
            <ul data-testid="damaged-files" className="flex flex-col gap-2">
              {lines.damaged.map(({ file, problems }) => (
                <li key={file} className="wrap-anywhere">
                  <p className="font-semibold">{file}</p>
                  {problems.map((problem) => (
                    <p key={problem}>{problem}</p>
                  ))}
                </li>
              ))}
            </ul>
          )}
          {lines.hint !== undefined && <p className="whitespace-pre-line">{lines.hint}</p>}
        </div>
        <Button variant="quiet" size="icon" aria-label={t('common:button.close')} onClick={onClose}>
          <X aria-hidden="true" />
        </Button>
      </div>
      <div className="flex flex-wrap gap-2 pl-6">
        {selection !== undefined && (
          <Button size="small" held={isRetrying} aria-busy={isRetrying} onClick={onRetry} testId="open-failure-retry">
            {t(isSlow ? 'pages:welcome.opening' : 'common:button.tryAgain')}
          </Button>
        )}
        {goneRecentId !== undefined && (
          <Button size="small" onClick={() => onRemoveRecent(goneRecentId)} testId="open-failure-remove">
            {t('pages:welcome.openFailure.removeRecent')}
          </Button>
        )}
        {selection === undefined && (
          <Button size="small" onClick={onOpenOther} testId="open-failure-other">
            {t('pages:welcome.openProject')}
          </Button>
        )}
        <Button
          size="small"
          variant="quiet"
          onClick={() => copyToClipboard(detailsText(title, failure, lines))}
          testId="open-failure-copy"
        >
          {t('pages:welcome.openFailure.copy')}
        </Button>
      </div>
    </section>
  )
}

type FailureLines = {
  readonly description?: string
  /**
   * Empty when there are damaged files or when the single reason has moved into the description.
   */
  readonly items: readonly string[]
  readonly damaged: readonly DamagedFile[]
  readonly hint?: string
}

/** Without what the title says already; a reason that stands alone needs no list. */
function useFailureLines(error: DisplayError): FailureLines {
  const t = useTranslate()
  const wording = useErrorWording()
  const damaged = damagedFiles(error, t, wording)
  // A hint of nothing but white space counts as none; the key is then left out, so the card draws
  // no empty paragraph.
  const hint = resolveLoadErrorHint(error, t).trim()
  const end = { damaged, ...(hint !== '' && { hint }) }
  // Damaged files explain the error by themselves, so the general wording is not asked for and no
  // description is returned.
  if (damaged.length > 0) return { items: [], ...end }
  const { description, items } = wording.errorAlert(error)
  const inner = DisplayError.unwrap(error)
  // Looks beneath the wrapping, since the code sits on the inner error. Other errors keep both
  // description and items.
  if (inner.kind !== 'adapterError' || inner.code !== ADAPTER_ERROR_CODES.projectNotOpened) {
    return { description, items, ...end }
  }
  // Here the description of the wording is dropped, as the title has said it. Items ['A'] become
  // the description 'A' with an empty list; ['A', 'B'] stay a list without description; [] gives
  // neither.
  const [only, ...others] = items
  return only === undefined || others.length > 0 ? { items, ...end } : { description: only, items: [], ...end }
}

/** All that is shown, and beside each damaged file the English words of what read it. */
function detailsText(title: string, { error, project }: OpenFailure, lines: FailureLines): string {
  // Only a diagnosed error carries diagnostics; for the others nothing is added to the shown
  // lines.
  const messages = error.kind === 'diagnosedError' ? error.diagnostics.map(({ message }) => message) : []
  const damaged = lines.damaged.flatMap(({ file, problems }) => [file, ...problems.map((problem) => `  ${problem}`)])
  const all = [title, project?.path, lines.description, ...lines.items, ...damaged, lines.hint, ...messages]
  // The set keeps the first of equal lines in their order, so a diagnostic message that repeats
  // the description is copied once. Problems are indented by two spaces and therefore never equal
  // the same words without indent.
  return [...new Set(all.filter((line) => line !== undefined && line !== ''))].join('\n')
}
