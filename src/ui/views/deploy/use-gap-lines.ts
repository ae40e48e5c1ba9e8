import { ADVANCED_HOME_ROUTE } from '#core/contract/app-routes.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useToldLoad } from '#ui/shell/hooks/use-told-load.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

/** What a project lacks. Each line leads to "Not loaded". */
export function useGapLines(gaps: readonly ProjectGap[]): readonly DiagnosticLine[] {
  const wording = useErrorWording()
  return useToldLoad(gaps.map(({ diagnostic }) => diagnostic)).map((diagnostic, position) => ({
    key: `${position}`,
    severity: 'error',
    message: wording.diagnostic(diagnostic),
    to: ADVANCED_HOME_ROUTE,
  }))
}
