import { type ComponentType, useEffect } from 'react'
import { create } from 'zustand'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

const useJudge = create<{ readonly ProjectJudge: ComponentType | null }>()(() => ({ ProjectJudge: null }))

async function fetchJudge(): Promise<void> {
  const { ProjectJudge } = await import('./project-judge.tsx')
  useJudge.setState({ ProjectJudge })
}

/** Stands once beside the pages. All that judges comes with the first project: the start page needs none of it. */
export function JudgeEntrance() {
  const { ProjectJudge } = useJudge()
  const showsProject = useWorkspaceStore(({ activeTabId }) => activeTabId !== null)
  useEffect(() => {
    if (showsProject) void fetchJudge()
  }, [showsProject])
  return ProjectJudge && <ProjectJudge />
}
