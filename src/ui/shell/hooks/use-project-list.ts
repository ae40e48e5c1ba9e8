import { useEffect } from 'react'
import type { Project } from '#core/model/project/project.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { pageStateOf } from '#ui/shell/workspace/page-state.ts'
import { useProjectPage } from './use-project-page.ts'

type ProjectList<Value> = {
  /** Under this name the page keeps what it has shown last. */
  readonly name: string
  /** Remembers what it gives; both must stay the same. */
  readonly list: (project: Project) => Value
  readonly peek: (project: Project) => Value | undefined
}

/** Nobody waits for the numbers while typing. */
const QUIET_PERIOD_MS = 300

/** What the open project has; that of the last revision until it is listed again, nothing before the first. */
export function useProjectList<Value>({ name, list, peek }: ProjectList<Value>): Value | undefined {
  const { tabId, project } = useProjectPage()
  const last = pageStateOf<Value | undefined>(tabId, name, undefined)
  const shown = last.getState().value
  const computation = useScheduledComputation(project, list, {
    peek,
    quietPeriodMs: QUIET_PERIOD_MS,
    priority: shown === undefined,
  })
  const listed = computation?.status === 'done' ? computation.value : undefined
  useEffect(() => {
    if (listed !== undefined) last.setState({ value: listed })
  }, [listed, last])
  return listed ?? shown
}
