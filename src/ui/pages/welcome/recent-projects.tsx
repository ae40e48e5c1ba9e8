/*
 * Draws the recent projects as a list in which each row has one button to open the project and one
 * to remove it. The parent owns the projects and says which are opening; the rows only report
 * clicks. Keyboard focus is shared over the whole list by the row focus hook, whose props go to
 * both buttons of a row. After a removal, focus is put back into the list.
 */
import { X } from 'lucide-react'
import { useId, useRef } from 'react'
import type { RecentProject } from '#core/contract/reply-schemas.ts'
import { Button } from '#ui/kit/button.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { focusCurrentRow, type RowFocusProps, useRowFocus } from '#ui/kit/tables/use-row-focus.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type RecentProjectsProps = {
  readonly projects: readonly RecentProject[]
  /**
   * Asked for each row on every render, so the answer has to be cheap.
   */
  readonly isOpening: (project: RecentProject) => boolean
  readonly onOpen: (project: RecentProject) => void
  /** False when the project is still there. */
  readonly onRemove: (project: RecentProject) => Promise<boolean>
}

export function RecentProjects({ projects, isOpening, onOpen, onRemove }: RecentProjectsProps) {
  const t = useTranslate()
  const headingId = useId()
  // Needed only to find the row that takes the focus after a removal.
  const list = useRef<HTMLUListElement>(null)
  // The ids are given in the order in which the rows are drawn.
  const { onKeyDown, rowProps } = useRowFocus(projects.map(({ id }) => id))
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-2">
      <h2 id={headingId} className="font-semibold">
        {t('pages:welcome.recentProjects')}
      </h2>
      <ul
        ref={list}
        onKeyDown={onKeyDown}
        data-testid="recent-projects"
        className="divide-y divide-border rounded-lg border border-border bg-surface"
      >
        {projects.map((project) => (
          <ProjectRow
            key={project.id}
            project={project}
            isOpening={isOpening(project)}
            rowProps={rowProps(project.id)}
            onOpen={() => onOpen(project)}
            onRemove={async () => {
              // The button that was pressed disappears with its row and would take the focus
              // along. When the removal failed the row is still there, and the focus stays where
              // it is.
              if (await onRemove(project)) focusCurrentRow(list.current)
            }}
          />
        ))}
      </ul>
    </section>
  )
}

type ProjectRowProps = {
  project: RecentProject
  isOpening: boolean
  rowProps: RowFocusProps
  onOpen: () => void
  onRemove: () => void
}

/**
 * While the project opens, the row is marked busy and a click does nothing, but the button is not
 * disabled and so can keep the focus. The remove button lies over the right edge of the row as a
 * sibling, since a button may not stand inside another; the padding on the right keeps the text
 * clear of it.
 */
function ProjectRow({ project, isOpening, rowProps, onOpen, onRemove }: ProjectRowProps) {
  const t = useTranslate()
  const { name, displayPath, openedAt } = project
  // Decides only whether the spinner takes the place of the date; clicks are ignored from the
  // start of the opening.
  const isSlow = useStillBusy(isOpening)
  // Names the project, so that the icon buttons of different rows can be told apart when read
  // aloud. The tooltip shows the same words.
  const removal = t('pages:welcome.removeRecentProject', { name })
  return (
    <li className="relative flex items-center first:*:rounded-t-lg last:*:rounded-b-lg">
      <button
        type="button"
        {...rowProps}
        aria-busy={isOpening}
        onClick={() => isOpening || onOpen()}
        className="flex min-w-0 flex-1 items-center gap-3 py-2 pr-11 pl-3 text-left -outline-offset-2 transition-colors hover:bg-hover"
      >
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{name}</span>
          <span className="wrap-anywhere block text-muted text-sm">{displayPath}</span>
        </span>
        {isSlow ? (
          <LoadingSpinner variant="inline" label={t('pages:welcome.opening')} />
        ) : (
          <time dateTime={openedAt} className="shrink-0 text-muted text-sm max-sm:hidden">
            {t('pages:welcome.openedAt', { openedAt: new Date(openedAt) })}
          </time>
        )}
      </button>
      <Tooltip content={removal}>
        <Button
          variant="quiet"
          size="icon"
          aria-label={removal}
          tabIndex={rowProps.tabIndex}
          onFocus={rowProps.onFocus}
          onClick={onRemove}
          className="absolute right-2"
        >
          <X aria-hidden="true" />
        </Button>
      </Tooltip>
    </li>
  )
}
