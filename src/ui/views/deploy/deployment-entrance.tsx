import type { ComponentType } from 'react'
import { create } from 'zustand'
import type { DeployScope } from './flow/deploy-phase.ts'
import type { StartOptions } from './flow/flow-actions.ts'

type Entrance = {
  /** Nothing before the first deployment. */
  readonly Dialogs: ComponentType<{ opener: Element | null }> | null
  readonly opener: Element | null
}

const useEntrance = create<Entrance>()(() => ({ Dialogs: null, opener: null }))

/** All that deploys. The browser fetches it once. */
export const fetchDeployment = () =>
  Promise.all([import('./flow/use-deploy-all-flow.ts'), import('./dialogs/deploy-all-dialogs.tsx')])

/** "Deploy all…" and "Deploy this package…". */
export async function startDeployment(scope: DeployScope, options: StartOptions = {}): Promise<void> {
  // Saving takes the focus from it for a moment, in which the dialog may open.
  const opener = document.activeElement
  const [{ deployAll }, { DeployAllDialogs }] = await fetchDeployment()
  useEntrance.setState({ Dialogs: DeployAllDialogs, opener })
  deployAll.start(scope, options)
}

/** Stands once beside the pages: a deployment goes on whatever page is shown. */
export function DeploymentEntrance() {
  const { Dialogs, opener } = useEntrance()
  return Dialogs && <Dialogs opener={opener} />
}
