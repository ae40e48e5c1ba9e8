import type { ReactNode } from 'react'
import type { RecentProject } from '#core/contract/reply-schemas.ts'
import { createScriptedWindowHost, type HostAnswers } from '#fixtures/scripted-window-host.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { buildApplicationMenu } from '#host/shell/system/application-menu.ts'
import { ErrorWordingProvider } from '#ui/kit/status/error-wording-context.tsx'
import { ProjectEntrance } from '#ui/pages/welcome/project-entrance.tsx'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { ApplicationMenu } from '#ui/shell/frame/application-menu.tsx'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { initializeCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { DAMAGED_PROJECT } from './damaged-project.ts'

const FOLDERS = [
  '/home/aya/games/quest-of-dawn',
  '/home/aya/games/samples/a-folder-with-a-long-name/another-folder-with-a-long-name/ranking-sample',
  '/home/aya/games/スタミナ検証',
]
const MORE_FOLDERS = Array.from({ length: 17 }, (_, index) => `/home/aya/games/weekly-quest-rewards-${index + 1}`)

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

const recentProjects = (folders: readonly string[]): readonly RecentProject[] =>
  folders.map((displayPath, index) => ({
    id: `${index}`,
    name: nameOf(displayPath),
    displayPath,
    openedAt: new Date(Date.UTC(2026, 10, 20 - index, 8, 30)).toISOString(),
  }))

const MENU = buildApplicationMenu('linux', { id: 'installPathCommand', label: '' })
const [FIRST = ''] = FOLDERS
const folder = (path: string) => ({ capabilityId: path, path, name: nameOf(path) })

/** The first recent project is damaged, the second one takes for ever, the third one is gone. */
const ANSWERS: HostAnswers = {
  removeRecentProject: true,
  openRecentProject: ({ recentProjectId }) => {
    if (recentProjectId === '0') return { kind: 'open', project: folder(FIRST) }
    if (recentProjectId === '1') return new Promise(() => {})
    const path = FOLDERS[2] ?? ''
    return {
      kind: 'failure',
      message: `The folder ${path} does not exist any more`,
      localization: { messageKey: 'validation:adapters.project.open.directoryMissing', params: { path } },
    }
  },
  loadProject: DAMAGED_PROJECT,
  selectDirectory: folder('/home/aya/games'),
  createProjectDirectory: {
    kind: 'failure',
    error: { code: 'DIRECTORY_ALREADY_EXISTS', message: 'The folder exists', existingProject: true },
  },
}

let host: ReturnType<typeof createScriptedWindowHost> | undefined

/** The page keeps its first host. */
export function answerAsHost(answers: HostAnswers): void {
  host ??= createScriptedWindowHost({ listRecentProjects: [], ...ANSWERS, ...answers })
  if (globalThis.varnHost !== undefined) return
  host.raise('applicationMenu', { items: MENU })
  globalThis.varnHost = host.varnHost
  initializeCatalogStore(smallCatalog)
}

/** The window with its menu, around a page. */
export function AppWindow({ children }: { children: ReactNode }) {
  answerAsHost({})
  return (
    <ErrorWordingProvider words={useErrorWording()}>
      <div className="flex h-screen flex-col">
        <ApplicationMenu />
        <div className="min-h-0 flex-1">{children}</div>
      </div>
    </ErrorWordingProvider>
  )
}

function StartPage({ folders }: { folders: readonly string[] }) {
  answerAsHost({ listRecentProjects: recentProjects(folders) })
  return (
    <AppWindow>
      <WelcomePage />
      <ProjectEntrance />
    </AppWindow>
  )
}

export const START_SHEETS = {
  start: () => <StartPage folders={FOLDERS} />,
  'start-none': () => <StartPage folders={[]} />,
  'start-many': () => <StartPage folders={[...FOLDERS, ...MORE_FOLDERS]} />,
}
