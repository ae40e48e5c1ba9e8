import { X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useToastsAbove } from '#ui/kit/notices/toaster.tsx'
import { STATUS_TOKENS, type Status } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type UnreadableFile = {
  readonly file: string
  /** It was told before and is still damaged. */
  readonly isRepeated: boolean
}

export type StrayFiles = {
  /** The names of the first ones. */
  readonly files: string
  readonly count: number
}

/** What can be said about a project and its folder. */
export type ProjectCondition = {
  readonly isFolderGone?: boolean
  /** Names the first file that keeps the folder from being read, as during a merge. */
  readonly failedRead: UnreadableFile | null
  readonly isChangedOnDisk: boolean
  /** Taking these changes in, or saving over them, loses something. */
  readonly hasVersionConflict: boolean
  /** How many changes on disk the user's own edits hide. */
  readonly hiddenChanges: number
  /** The next save removes them from the folder. */
  readonly strayFiles: StrayFiles | null
  /** How many errors and warnings the project was opened with; zero when the user has closed the line. */
  readonly loadProblems: number
  /** Packages are loaded in versions that the folder does not record; false when the user has closed the line. */
  readonly hasUnrecordedVersions: boolean
}

export type ProjectNotice =
  | ({ readonly kind: 'unreadable' } & UnreadableFile)
  | { readonly kind: 'folderGone' | 'changedOnDisk' | 'versionConflict' }
  | { readonly kind: 'hiddenChanges' | 'loadProblems'; readonly count: number }
  | ({ readonly kind: 'strayFiles' } & StrayFiles)
  | { readonly kind: 'unrecordedVersions' }

/** The one thing to say now: the most urgent of what applies. */
export function projectNotice(condition: ProjectCondition): ProjectNotice | null {
  const { failedRead, isChangedOnDisk, hasVersionConflict, hiddenChanges } = condition
  const { strayFiles, loadProblems, hasUnrecordedVersions } = condition
  if (condition.isFolderGone) return { kind: 'folderGone' }
  if (failedRead !== null) return { kind: 'unreadable', file: failedRead.file, isRepeated: failedRead.isRepeated }
  if (isChangedOnDisk) return { kind: hasVersionConflict ? 'versionConflict' : 'changedOnDisk' }
  if (hiddenChanges > 0) return { kind: 'hiddenChanges', count: hiddenChanges }
  if (strayFiles !== null) return { kind: 'strayFiles', ...strayFiles }
  if (loadProblems > 0) return { kind: 'loadProblems', count: loadProblems }
  if (hasUnrecordedVersions) return { kind: 'unrecordedVersions' }
  return null
}

type NoticeLook = { readonly status: Status; readonly canClose: boolean }

/** Closed is only what loses nothing by it. */
const LOOKS: Readonly<Record<ProjectNotice['kind'], NoticeLook>> = {
  folderGone: { status: 'error', canClose: false },
  unreadable: { status: 'error', canClose: false },
  changedOnDisk: { status: 'info', canClose: false },
  versionConflict: { status: 'warning', canClose: false },
  hiddenChanges: { status: 'warning', canClose: false },
  strayFiles: { status: 'warning', canClose: false },
  loadProblems: { status: 'warning', canClose: true },
  unrecordedVersions: { status: 'info', canClose: true },
}

export type ProjectLineProps = {
  readonly notice: ProjectNotice
  /** What is wrong with the file that it names. */
  readonly problem?: string
  /** The action has begun and not ended. */
  readonly isAtWork: boolean
  readonly onAction: () => void
  readonly onClose: () => void
}

/** Stands at the window's lower edge, where it moves nothing when it comes and goes; toasts stand above it. */
export function ProjectLine({ notice, problem, isAtWork, onAction, onClose }: ProjectLineProps) {
  const t = useTranslate()
  const line = useRef<HTMLDivElement>(null)
  useToastsAbove(line)
  const { kind, ...params } = notice
  const isStillUnreadable = notice.kind === 'unreadable' && notice.isRepeated && !isAtWork
  const { status, canClose } = LOOKS[kind]
  const { icon: Icon, text } = STATUS_TOKENS[status]
  return (
    <div
      data-region="line"
      ref={line}
      role="status"
      data-testid="project-line"
      className="flex min-h-10 shrink-0 items-center gap-2 border-border border-t bg-raised py-1 pr-2 pl-3"
    >
      <Icon aria-hidden="true" className={classNames('size-4 shrink-0', text)} />
      <div className="wrap-anywhere min-w-0 flex-1">
        <p>{t(`common:projectLine.${isStillUnreadable ? 'stillUnreadable' : kind}`, params)}</p>
        {problem !== undefined && (
          <p className="text-muted">{isAtWork ? t('common:projectLine.readingAgain') : problem}</p>
        )}
      </div>
      <Button size="small" held={isAtWork} aria-busy={isAtWork} onClick={onAction} testId="project-line-action">
        {t(`common:projectLine.action.${kind}`)}
      </Button>
      {canClose && (
        <Button variant="quiet" size="icon" aria-label={t('common:button.close')} onClick={onClose}>
          <X aria-hidden="true" />
        </Button>
      )}
    </div>
  )
}
