import { useLayoutEffect } from 'react'
import { useLocation } from 'react-router'
import { isSimpleModeRoute } from '#core/contract/simple-routes.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Operation } from '#core/project-report/forecast.ts'
import { useForecast, useHasJudgingFailed, useProjectReport } from '#ui/shell/hooks/project-judgement.ts'
import { judgeAgain, useProjectJudging } from '#ui/shell/hooks/project-judging.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { forecastMark, reportMark, simpleVerdicts, tablesMark, tabVerdict } from './nav-marks.ts'
import { showVerdict } from './shown-verdict.ts'

/** Judges the shown project, and tells sidebar and tab of it, whatever page is open. */
export function ProjectJudge() {
  useProjectJudging()
  const project = useWorkspaceStore(({ tabs, activeTabId }) => tabs.get(activeTabId ?? '')?._project ?? undefined)
  const names = useFindingNames(project)
  const found = { report: useProjectReport(), deployment: useForecast('deploy'), generation: useForecast('generation') }
  const hasFailed = useHasJudgingFailed()
  const isSimple = isSimpleModeRoute(useLocation().pathname)
  const { report, deployment, generation } = isSimple && project ? simpleVerdicts(project, found) : found
  // Before anything is painted: a dot of another project would flash in the sidebar.
  useLayoutEffect(() =>
    showVerdict({
      report: names && reportMark(report, names),
      tables: names && tablesMark(report, (id) => project?.getPackage(id)?.isEditable === true, names),
      deploy: names && forecastMark(deployment, wordsOf('deploy', isSimple, names.t), names),
      generation: names && forecastMark(generation, wordsOf('generation', isSimple, names.t), names),
      tab: names && tabVerdict({ report, deployment, generation }, names),
      onJudgeAgain: hasFailed ? judgeAgain : undefined,
    }),
  )
  return null
}

function wordsOf(operation: Operation, isSimple: boolean, t: Translate) {
  const isDeployment = operation === 'deploy'
  if (!isSimple) return { operation: t(isDeployment ? 'common:nav.deploy' : 'common:nav.codegen') }
  const text = t(isDeployment ? 'common:sidebar.forecast.simpleDeploy' : 'common:sidebar.forecast.simpleUnity')
  return { operation: text, page: t('common:nav.simplePublish') }
}
