import { useLayoutEffect } from 'react'
import {
  judgeAgain,
  useForecast,
  useHasJudgingFailed,
  useProjectJudging,
  useProjectReport,
} from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { forecastMark, reportMark, tabVerdict } from './nav-marks.ts'
import { showVerdict } from './shown-verdict.ts'

/** Judges the shown project, and tells sidebar and tab of it, whatever page is open. */
export function ProjectJudge() {
  useProjectJudging()
  const project = useWorkspaceStore(({ tabs, activeTabId }) => tabs.get(activeTabId ?? '')?._project ?? undefined)
  const names = useFindingNames(project)
  const report = useProjectReport()
  const deployment = useForecast('deploy')
  const generation = useForecast('generation')
  const hasFailed = useHasJudgingFailed()
  // Before anything is painted: a dot of another project would flash in the sidebar.
  useLayoutEffect(() =>
    showVerdict({
      report: names && reportMark(report, names),
      deploy: names && forecastMark(deployment, names.t('common:nav.deploy'), names),
      generation: names && forecastMark(generation, names.t('common:nav.codegen'), names),
      tab: names && tabVerdict({ report, deployment }, names),
      onJudgeAgain: hasFailed ? judgeAgain : undefined,
    }),
  )
  return null
}
