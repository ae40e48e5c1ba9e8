import type { ComponentType } from 'react'
import { create } from 'zustand'
import type { DeployScope } from './flow/deploy-phase.ts'

/** Nothing before the first deployment. */
const useDialogs = create<{ readonly Dialogs: ComponentType | null }>()(() => ({ Dialogs: null }))

/** "Deploy all…" and "Deploy this package…". The first one loads all that deploys. */
export async function startDeployment(scope: DeployScope): Promise<void> {
  const [{ deployAll }, { DeployAllDialogs }] = await Promise.all([
    import('./flow/use-deploy-all-flow.ts'),
    import('./dialogs/deploy-all-dialogs.tsx'),
  ])
  useDialogs.setState({ Dialogs: DeployAllDialogs })
  deployAll.start(scope)
}

/** Stands once beside the pages: a deployment goes on whatever page is shown. */
export function DeploymentEntrance() {
  const { Dialogs } = useDialogs()
  return Dialogs && <Dialogs />
}
