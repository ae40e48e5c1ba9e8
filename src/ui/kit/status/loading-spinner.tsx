import { LoaderCircle } from 'lucide-react'
import { useTranslate } from '#ui/kit/use-translate.ts'

type LoadingSpinnerProps = {
  /** Fills the window when absent. */
  variant?: 'inline' | 'panel'
  /** Inline form only. */
  label?: string
  testId?: string
}

export function LoadingSpinner({ variant, label, testId }: LoadingSpinnerProps) {
  const t = useTranslate()
  if (variant === 'inline') {
    return (
      <span role="status" data-testid={testId} className="inline-flex items-center gap-1.5 text-muted">
        <LoaderCircle aria-hidden="true" className="size-3.5 animate-turn" />
        {label ?? t('common:loading')}
      </span>
    )
  }
  return (
    <div
      role="status"
      aria-label={t('common:loading')}
      data-testid={testId}
      className={`flex items-center justify-center text-muted ${variant === 'panel' ? 'size-full min-h-16' : 'h-screen'}`}
    >
      <LoaderCircle aria-hidden="true" className={`animate-turn ${variant === 'panel' ? 'size-6' : 'size-8'}`} />
    </div>
  )
}
