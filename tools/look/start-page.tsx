import type { ReactNode } from 'react'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { buildApplicationMenu } from '#host/shell/system/application-menu.ts'
import { WelcomePage } from '#ui/pages/welcome/welcome-page.tsx'
import { ApplicationMenu } from '#ui/shell/frame/application-menu.tsx'

const FOLDERS = {
  'Quest of Dawn': '/home/aya/games/quest-of-dawn/server-data',
  'ranking-sample': '/home/aya/games/samples/a-folder-with-a-long-name/another-folder-with-a-long-name/ranking-sample',
  スタミナ検証: '/home/aya/games/スタミナ検証',
}

const PROJECTS = Object.entries(FOLDERS).map(([name, displayPath], index) => ({
  id: `${index}`,
  name,
  displayPath,
  openedAt: `2026-11-${20 - index}T08:30:00Z`,
}))

const MENU = buildApplicationMenu('linux', { id: 'installPathCommand', label: '' }) ?? []

/** A host that knows three projects. */
function answerAsHost(): void {
  const host = createScriptedWindowHost({ listRecentProjects: PROJECTS, removeRecentProject: true })
  host.raise('applicationMenu', { items: MENU })
  globalThis.varnHost = host.varnHost
}

/** The window with its menu, around a page. */
export function AppWindow({ children }: { children: ReactNode }) {
  if (globalThis.varnHost === undefined) answerAsHost()
  return (
    <div className="flex h-screen flex-col">
      <ApplicationMenu />
      <div className="min-h-0 flex-1">{children}</div>
    </div>
  )
}

export function StartPage() {
  return (
    <AppWindow>
      <WelcomePage />
    </AppWindow>
  )
}
