import type { ReactNode } from 'react'
import { PAGE_ID } from './focus-page.ts'
import { ProjectLine, type ProjectLineProps } from './project-line.tsx'
import { Sidebar, type SidebarProps } from './sidebar.tsx'
import { TabBar, type TabBarProps } from './tab-bar.tsx'

type ProjectFrameProps = TabBarProps & {
  /** Pages of the project that exist. */
  readonly navItems: SidebarProps['items']
  readonly onJudgeAgain?: SidebarProps['onJudgeAgain']
  /** Null when there is nothing to say about the project. */
  readonly line: ProjectLineProps | null
  readonly children: ReactNode
}

/** What stands around every page while projects are open; without one there is only the page. */
export function ProjectFrame({ navItems, onJudgeAgain, line, children, ...tabBar }: ProjectFrameProps) {
  const isProjectShown = tabBar.activeTabId !== null
  return (
    <div className="flex h-full flex-col">
      {tabBar.tabs.length > 0 && <TabBar {...tabBar} />}
      <div className="flex min-h-0 flex-1">
        {isProjectShown && <Sidebar items={navItems} onJudgeAgain={onJudgeAgain} />}
        <div id={PAGE_ID} data-region="page" tabIndex={-1} className="min-w-0 flex-1 outline-none">
          {children}
        </div>
      </div>
      {isProjectShown && line !== null && <ProjectLine {...line} />}
    </div>
  )
}
