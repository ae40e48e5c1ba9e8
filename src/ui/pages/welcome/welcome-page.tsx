/*
 * Draws the start page from two stores: the openings with their last failure, and the list of
 * recent projects. The buttons for opening and creating go through the frame commands, while
 * recent projects and retries call the opening functions directly. Progress is shown where the
 * project stands, in its row or on the card of its failure, and beside the buttons for a project
 * that has no row.
 */
import { useEffect } from 'react'
import { APP_NAME, APP_VERSION } from '#core/values/app-identity.ts'
import { Button } from '#ui/kit/button.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { runFrameCommand } from '#ui/shell/navigation/frame-commands.ts'
import { shortcutText } from '#ui/shell/navigation/shortcuts.ts'
import { OpenFailureCard } from './open-failure.tsx'
import { closeOpenFailure, useOpenProjects, useProjectOpenings } from './project-openings.tsx'
import { readRecentProjects, removeRecentProject, useRecentProjectList } from './recent-project-list.ts'
import { RecentProjects } from './recent-projects.tsx'
import { WindowSettings } from './window-settings.tsx'

/** The page without a project. */
export function WelcomePage() {
  const t = useTranslate()
  const wordError = useWordError()
  const { openRecentProject, retry } = useOpenProjects()
  const { opening, failure } = useProjectOpenings()
  const recent = useRecentProjectList()
  // Reads anew on each visit. The list from before stays visible meanwhile, as reading does not
  // reset it. The void keeps the promise from being returned to React, which expects a cleanup
  // function or nothing.
  useEffect(() => void readRecentProjects(), [])

  // Projects are matched by path. An undefined path, from a failure without a project, matches
  // none.
  const isOpening = (path: string | undefined) => opening.some((project) => project.path === path)
  // Empty also while reading and after a failure, so an empty list alone does not mean that there
  // are no recent projects; the kind has to be checked too.
  const listed = recent.kind === 'read' ? recent.projects : []
  // Known once the list is there, so that no button changes its looks under the pointer.
  const next = recent.kind === 'reading' ? undefined : recent.kind === 'read' && listed.length === 0 ? 'create' : 'open'
  // The first opening without a row of its own. With '/a' opening and only '/b' listed it is '/a';
  // once '/a' is listed too, its row shows the progress and this is undefined. On an empty list
  // every() is true, so the first opening is taken.
  const unlisted = opening.find(({ path }) => listed.every(({ displayPath }) => displayPath !== path))
  const isSlow = useStillBusy(unlisted !== undefined)
  return (
    <main data-testid="welcome-page" className="h-full overflow-auto [scrollbar-gutter:stable]">
      {/* While a notice stands there, the last projects can be scrolled out from under it. */}
      <div className="mx-auto flex min-h-full max-w-4xl flex-col gap-8 px-6 pt-12 pb-6 max-sm:pt-6 [body:has([data-sonner-toast])_&]:pb-40">
        <header className="flex flex-wrap items-end justify-between gap-4">
          <div>
            <h1 className="font-semibold text-xl">{APP_NAME}</h1>
            <p className="text-muted">{t('pages:welcome.version', { version: APP_VERSION })}</p>
          </div>
          <WindowSettings />
        </header>
        <div className="flex flex-wrap items-center gap-2">
          <Tooltip content={shortcutText('openProject')} side="bottom">
            <Button
              {...(next === 'open' && { variant: 'primary' })}
              onClick={() => runFrameCommand('openProject')}
              testId="open-project"
            >
              {t('pages:welcome.openProject')}
            </Button>
          </Tooltip>
          <Tooltip content={shortcutText('createProject')} side="bottom">
            <Button
              {...(next === 'create' && { variant: 'primary' })}
              onClick={() => runFrameCommand('createProject')}
              testId="create-project"
            >
              {t('pages:welcome.createProject')}
            </Button>
          </Tooltip>
          {isSlow && unlisted !== undefined && (
            <LoadingSpinner variant="inline" label={t('pages:welcome.openingProject', unlisted)} />
          )}
        </div>
        {failure !== null && (
          <OpenFailureCard
            failure={failure}
            isRetrying={isOpening(failure.project?.path)}
            onRetry={retry}
            onOpenOther={() => runFrameCommand('openProject')}
            onRemoveRecent={async (id) => {
              // The card goes only when the removal worked; otherwise it stays, and its button can
              // be used again.
              if (await removeRecentProject(id)) closeOpenFailure()
            }}
            onClose={closeOpenFailure}
          />
        )}
        {recent.kind === 'failed' && (
          <StatusAlert
            severity="error"
            title={t('pages:welcome.recentProjectsFailed')}
            {...wordError(recent.error)}
            testId="recent-projects-failed"
          />
        )}
        {recent.kind === 'read' &&
          (listed.length === 0 ? (
            <p className="max-w-prose text-muted">{t('pages:welcome.noRecentProjects')}</p>
          ) : (
            <RecentProjects
              projects={listed}
              isOpening={({ displayPath }) => isOpening(displayPath)}
              onOpen={openRecentProject}
              onRemove={({ id }) => removeRecentProject(id)}
            />
          ))}
      </div>
    </main>
  )
}
