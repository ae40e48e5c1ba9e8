import { useEffect } from 'react'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { isIgnorableWindowError, shouldReport } from './should-report.ts'

/** Shows what nobody has caught; mounted once. */
export function useGlobalErrorReporting(): void {
  useEffect(() => {
    const reported = new Map<string, number>()
    function report(thrown: unknown): void {
      const error = DisplayError.fromUnknown(thrown)
      if (shouldReport(reported, error, performance.now())) showError(error)
    }
    function onError(event: ErrorEvent): void {
      if (isIgnorableWindowError(event)) return
      event.preventDefault()
      console.error('Unhandled error:', event.error ?? event.message)
      report(event.error ?? new Error(event.message))
    }
    function onRejection(event: PromiseRejectionEvent): void {
      event.preventDefault()
      console.error('Unhandled promise rejection:', event.reason)
      report(event.reason)
    }
    window.addEventListener('error', onError)
    window.addEventListener('unhandledrejection', onRejection)
    return () => {
      window.removeEventListener('error', onError)
      window.removeEventListener('unhandledrejection', onRejection)
    }
  }, [])
}
