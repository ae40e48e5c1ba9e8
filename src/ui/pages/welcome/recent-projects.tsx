import { X } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { RecentProject } from '#core/contract/channels.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { Button } from '#ui/kit/button.tsx'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { useWordError } from '#ui/kit/status/error-wording-context.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'

type Reading =
  | { readonly kind: 'reading' }
  | { readonly kind: 'failed'; readonly error: DisplayError }
  | { readonly kind: 'read'; readonly projects: readonly RecentProject[] }

export function RecentProjects() {
  const { t } = useTranslation('pages')
  const wordError = useWordError()
  const headingId = useId()
  const heading = useRef<HTMLHeadingElement>(null)
  const [reading, setReading] = useState<Reading>({ kind: 'reading' })

  useEffect(() => {
    requireHostBridge()
      .listRecentProjects()
      .then(
        (projects) => setReading({ kind: 'read', projects }),
        (reason) => {
          console.warn('The recent projects could not be read:', reason)
          setReading({ kind: 'failed', error: DisplayError.fromUnknown(reason) })
        },
      )
  }, [])

  async function remove({ id }: RecentProject): Promise<void> {
    try {
      await requireHostBridge().removeRecentProject({ recentProjectId: id })
    } catch (rejection) {
      showError(DisplayError.fromUnknown(rejection))
      return
    }
    setReading((present) =>
      present.kind === 'read'
        ? { kind: 'read', projects: present.projects.filter((project) => project.id !== id) }
        : present,
    )
    // The button that had the focus is gone.
    heading.current?.focus()
  }

  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-2">
      <h2 id={headingId} ref={heading} tabIndex={-1} className="self-start font-semibold">
        {t('welcome.recentProjects')}
      </h2>
      {reading.kind === 'failed' && (
        <StatusAlert
          severity="error"
          title={t('welcome.recentProjectsFailed')}
          {...wordError(reading.error)}
          testId="recent-projects-failed"
        />
      )}
      {reading.kind === 'read' && reading.projects.length === 0 && (
        <p className="text-muted">{t('welcome.noRecentProjects')}</p>
      )}
      {reading.kind === 'read' && reading.projects.length > 0 && (
        <ul
          data-testid="recent-projects"
          className="divide-y divide-border overflow-hidden rounded-lg border border-border bg-surface"
        >
          {reading.projects.map((project) => (
            <ProjectRow key={project.id} project={project} onRemove={() => remove(project)} />
          ))}
        </ul>
      )}
    </section>
  )
}

function ProjectRow({ project, onRemove }: { project: RecentProject; onRemove: () => void }) {
  const { t } = useTranslation('pages')
  const { name, displayPath, openedAt } = project
  const removal = t('welcome.removeRecentProject', { name })
  return (
    <li className="flex items-center gap-3 py-2 pr-2 pl-3">
      <div className="min-w-0 flex-1">
        <div className="break-words font-medium">{name}</div>
        <div className="wrap-anywhere text-muted text-sm">{displayPath}</div>
      </div>
      <time dateTime={openedAt} className="shrink-0 text-muted text-sm">
        {t('welcome.openedAt', { openedAt: new Date(openedAt) })}
      </time>
      <Tooltip content={removal}>
        <Button variant="quiet" size="icon" aria-label={removal} onClick={onRemove}>
          <X aria-hidden="true" />
        </Button>
      </Tooltip>
    </li>
  )
}
