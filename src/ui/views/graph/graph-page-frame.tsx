import { X } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { CenteredStateMessage } from '#ui/kit/layout/centered-state-message.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { type DiagnosticLine, DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ErrorBoundary } from '#ui/shell/errors/error-boundary.tsx'
import { CoveredHeight, useCoveredHeight } from './covered-height.ts'
import type { GraphViewState } from './graph-view-state.ts'

type GraphPageFrameProps = {
  title: string
  /** Behind the title: what the picture shows, such as a `LevelSwitch`. */
  controls?: ReactNode
  actions?: ReactNode
  /** Stands in place of the picture. */
  state: GraphViewState | undefined
  /** The picture: a `GraphCanvas`. */
  children: ReactNode
  /** About the selection, or what one can do without one. */
  details: ReactNode
  /** On a narrow page the details only open for a selection, and close with it. */
  hasSelection: boolean
  onClose: () => void
  findings: readonly DiagnosticLine[]
  testId: string
}

/**
 * A picture with a column beside it that always stands, so that the picture does not move. On a narrow page the details
 * open over its lower edge, and the findings from the header.
 */
export function GraphPageFrame({
  title,
  controls,
  actions,
  state,
  children,
  details,
  hasSelection,
  onClose,
  findings,
  testId,
}: GraphPageFrameProps) {
  const t = useTranslate()
  // The picture is there before its cards, so that these appear as soon as they have their places.
  const isLoading = state?.kind === 'loading'
  const isSlow = useStillBusy(isLoading)
  const aside = useRef<HTMLElement>(null)
  const coveredHeight = useCoveredHeight(aside)
  const countOf = (severity: string) => findings.filter((line) => line.severity === severity).length
  return (
    <div data-testid={testId} data-region="page" className="@container/page relative flex h-full flex-col">
      <PageHeader
        title={title}
        marks={
          <>
            {controls}
            <span className="@min-[896px]/page:hidden">
              <FindingsButton
                errorCount={countOf('error')}
                warningCount={countOf('warning')}
                findings={findings}
                lineOf={sameLine}
              />
            </span>
          </>
        }
        actions={actions}
      />
      <div className="flex min-h-0 flex-1">
        <main className="relative min-w-0 flex-1">
          {(state === undefined || isLoading) && <CoveredHeight value={coveredHeight}>{children}</CoveredHeight>}
          {state !== undefined && (!isLoading || isSlow) && (
            <div className="absolute inset-0">
              <GraphState state={state} />
            </div>
          )}
        </main>
        <aside
          ref={aside}
          aria-label={t('pages:graph.details')}
          data-testid="graph-details"
          className={`${hasSelection ? 'flex' : 'hidden'} absolute inset-x-0 bottom-0 max-h-1/2 flex-col overflow-y-auto border-border border-t bg-surface shadow-raised @min-[896px]/page:static @min-[896px]/page:flex @min-[896px]/page:max-h-none @min-[896px]/page:w-76 @min-[896px]/page:shrink-0 @min-[896px]/page:border-t-0 @min-[896px]/page:border-l @min-[896px]/page:shadow-none`}
        >
          <Button
            variant="quiet"
            size="icon"
            aria-label={t('common:button.close')}
            onClick={onClose}
            className="absolute top-2 right-2 @min-[896px]/page:hidden"
          >
            <X aria-hidden="true" />
          </Button>
          <div className="px-4 py-3">{details}</div>
          {findings.length > 0 && (
            <section
              aria-label={t('common:severity.findings')}
              className="hidden border-border border-t px-4 py-3 @min-[896px]/page:block"
            >
              <h2 className="pb-1 text-muted">{t('common:severity.findings')}</h2>
              <div className="-mx-1.5">
                <DiagnosticList label={t('common:severity.findings')} findings={findings} lineOf={sameLine} />
              </div>
            </section>
          )}
        </aside>
      </div>
    </div>
  )
}

const sameLine = (line: DiagnosticLine): DiagnosticLine => line

function GraphState({ state: { kind, message, details, testId } }: { state: GraphViewState }) {
  return (
    <CenteredStateMessage
      tone={kind === 'error' ? 'destructive' : 'muted'}
      role={kind === 'error' ? 'alert' : 'status'}
      {...(details && { details })}
      testId={testId}
    >
      {message}
    </CenteredStateMessage>
  )
}

type PictureBoundaryProps = {
  /** Names what is shown: with another one it tries again. */
  subject: string
  /** What stands around the message. */
  around?: (failed: ReactNode) => ReactNode
  children: ReactNode
}

/** Keeps a page in use whose picture cannot be built or drawn. */
export function PictureBoundary({ subject, around = (failed) => failed, children }: PictureBoundaryProps) {
  const t = useTranslate()
  const failed = (
    <CenteredStateMessage tone="destructive" role="alert" testId="picture-failed">
      {t('pages:graph.drawingFailed')}
    </CenteredStateMessage>
  )
  return (
    <ErrorBoundary subject={subject} fallback={around(failed)}>
      {children}
    </ErrorBoundary>
  )
}
