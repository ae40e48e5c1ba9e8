import { Component, type ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { ErrorFallbackCard } from '#ui/kit/status/error-fallback-card.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type Props = {
  readonly children: ReactNode
  /** For a part of a page; without it the whole window is taken to have failed. */
  readonly fallback?: ReactNode
  /** With another one it tries again. */
  readonly subject?: string
}
type State = { readonly failed: boolean; readonly subject?: string | undefined }

/** Stands in for what is drawn once the drawing itself has failed. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { failed: false }

  static getDerivedStateFromError(): Pick<State, 'failed'> {
    return { failed: true }
  }

  static getDerivedStateFromProps({ subject }: Props, state: State): State | null {
    return subject === state.subject ? null : { failed: false, subject }
  }

  override render(): ReactNode {
    const { children, fallback = <ErrorFallback /> } = this.props
    return this.state.failed ? fallback : children
  }
}

function ErrorFallback() {
  const t = useTranslate()
  return (
    <div className="h-screen">
      <ErrorFallbackCard
        title={t('common:error.title')}
        description={t('common:error.unexpected')}
        action={
          <Button className="w-full" onClick={() => location.reload()}>
            {t('common:button.reload')}
          </Button>
        }
        testId="error-boundary"
      />
    </div>
  )
}
