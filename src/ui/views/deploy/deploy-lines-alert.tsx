import { useNavigate } from 'react-router'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type DeployLinesAlertProps = {
  readonly severity: 'error' | 'warning'
  readonly title: string
  readonly lines: readonly DiagnosticLine[]
}

const MAX_SHOWN_LINES = 50

/** Lines with the way to their places, above a template. Nothing without lines. */
export function DeployLinesAlert({ severity, title, lines }: DeployLinesAlertProps) {
  const t = useTranslate()
  const navigate = useNavigate()
  if (lines.length === 0) return null
  const more = lines.length - MAX_SHOWN_LINES
  const open = t('pages:deploy.openPlace')
  const shown = lines.slice(0, MAX_SHOWN_LINES).map(({ message, to }) => ({
    text: message,
    ...(to !== undefined && {
      action: { label: open, name: `${open}: ${message}`, onSelect: () => navigate(to) },
    }),
  }))
  const rest = more > 0 ? [{ text: t('common:label.nameListMore', { count: more }) }] : []
  return <StatusAlert severity={severity} title={title} lines={[...shown, ...rest]} testId={`deploy-${severity}s`} />
}
