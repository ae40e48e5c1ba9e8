import { canOpenPages, canOpenWindows } from '../../tests/browser/find-browser.ts'
import { ensureBuilt } from '../build/setup.mjs'
import { binderPlans } from './binder-plans.ts'
import { bridgePieces, closeBridgeWindow } from './bridge-pieces.ts'
import { catalogLoad } from './catalog-load.ts'
import { commandLineStart } from './command-line-start.ts'
import { componentPage } from './component-page.ts'
import { csharpReading } from './csharp-reading.ts'
import { closeDeployWindow, deployPage } from './deploy-page.ts'
import { deployPreparation } from './deploy-preparation.ts'
import { deployWords } from './deploy-words.ts'
import { closeEconomyWindow, economyPage } from './economy-page.ts'
import { findingWords } from './finding-words.ts'
import { findings } from './findings.ts'
import { closeFindingsWindow, findingsList } from './findings-list.ts'
import { followedNames } from './followed-names.ts'
import { generatedCode } from './generated-code.ts'
import { closeGridPage, grid } from './grid.ts'
import { gridCommands } from './grid-commands.ts'
import { masterDataAnalysis } from './master-data-analysis.ts'
import { closeProjectsWindow, openProjects } from './open-projects.ts'
import { projectChecks } from './project-check.ts'
import { projectDots } from './project-dots.ts'
import { projectFolder, removeBenchedProject } from './project-folder.ts'
import { projectHeap, projectModel } from './project-model.ts'
import { projectReports } from './project-report.ts'
import { type Bench, measureHeap, measureRatio } from './ratio.ts'
import { closeRelationsWindow, relationsPage } from './relations-page.ts'
import { resourceDraft } from './resource-draft.ts'
import { resourcePage } from './resource-page.ts'
import { rowIdentity } from './row-identity.ts'
import { rowsPage } from './rows-page.ts'
import { rowsScrolling } from './rows-scrolling.ts'
import { closeRowsWindow } from './rows-window.ts'
import { scriptBuild } from './script-build.ts'
import { simpleMode } from './simple-mode.ts'
import { closeTemplateWindow, templateText } from './template-text.ts'
import { typePage } from './type-page.ts'
import { closeUnityWindow, unityUpdate } from './unity-update.ts'
import { unsavedEditsHeap } from './unsaved-edits.ts'
import { unwrittenReads } from './unwritten-reads.ts'
import { windowStart } from './window-start.ts'

const benches: readonly Bench[] = [
  commandLineStart,
  catalogLoad,
  ...(canOpenWindows()
    ? [
        windowStart,
        ...bridgePieces,
        ...openProjects,
        ...typePage,
        ...resourcePage,
        componentPage,
        ...rowsScrolling,
        ...simpleMode,
        projectDots,
        ...rowsPage,
      ]
    : []),
  ...(canOpenWindows()
    ? [...deployPage, templateText, ...relationsPage, ...economyPage, findingsList, unityUpdate]
    : []),
  ...(canOpenPages() ? grid : []),
  ...projectModel,
  ...rowIdentity,
  scriptBuild,
  ...gridCommands,
  ...followedNames,
  findingWords,
  masterDataAnalysis,
  resourceDraft,
  ...findings,
  ...projectReports,
  ...projectChecks,
  ...deployPreparation,
  deployWords,
  ...binderPlans,
  ...generatedCode,
  csharpReading,
  unwrittenReads,
  ...projectFolder,
]

let missed = 0

function report({ name, floorName, bar }: Pick<Bench, 'name' | 'floorName' | 'bar'>, ratio: number, amounts: string) {
  const holds = ratio <= bar
  if (!holds) missed += 1
  console.log(`${holds ? 'ok  ' : 'SLOW'} ${name}: ${ratio.toFixed(2)} times ${floorName}, at most ${bar} (${amounts})`)
}

ensureBuilt()
for (const bench of benches) {
  const { ratio, floorMs, measuredMs } = await measureRatio(bench)
  report(bench, ratio, `${measuredMs.toFixed(1)} ms against ${floorMs.toFixed(1)} ms`)
}
await closeBridgeWindow()
await closeProjectsWindow()
await closeRowsWindow()
await closeDeployWindow()
await closeTemplateWindow()
await closeRelationsWindow()
await closeEconomyWindow()
await closeFindingsWindow()
await closeUnityWindow()
await closeGridPage()
removeBenchedProject()
for (const bench of [projectHeap, unsavedEditsHeap]) {
  const megabytes = await measureHeap(bench)
  const [first = Number.NaN] = megabytes
  const highest = Math.max(...megabytes)
  report(bench, highest / first, `${highest.toFixed(0)} MB against ${first.toFixed(0)} MB`)
}
process.exitCode = missed === 0 ? 0 : 1
