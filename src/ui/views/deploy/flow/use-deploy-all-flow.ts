import { useMemo } from 'react'
import { type StoreApi, useStore } from 'zustand'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { DeployAllEntries, type DeployAllEntry } from './deploy-entries.ts'
import { type DeployPlan, planDeployment } from './deploy-plan.ts'
import { type DeployAllActions, deployAllActions } from './flow-actions.ts'
import { DeployAllFlowContext, type DeployFlowState } from './flow-store.ts'
import { guardRunningDeployment } from './running-deployment.ts'
import { WINDOW_SERVICES } from './window-services.ts'

/** The one deployment of this window. It outlives the page that started it. */
const flow = new DeployAllFlowContext(WINDOW_SERVICES)
guardRunningDeployment(flow)

/** Where the deployment stands, for what is no component. */
export const deploymentOfWindow: StoreApi<DeployFlowState> = flow.store

/** Also for buttons, which load this module with the first click. */
export const deployAll: DeployAllActions = deployAllActions(flow)

/** All that the dialogs draw, and what can be done in them. */
export type DeployAllFlow = DeployFlowState &
  DeployAllActions & {
    /** What "Deploy" would do now, or the first reason why it is off. */
    readonly plan: DeployPlan
    /** "Continue with the rest" has something to do. */
    readonly canContinue: boolean
    /** "Try failed ones again" has something to do. */
    readonly canRetry: boolean
  }

const plans = new WeakMap<readonly DeployAllEntry[], DeployPlan>()

export function useDeployAllFlow(): DeployAllFlow {
  const state = useStore(flow.store)
  return useMemo(
    () => ({
      ...state,
      ...deployAll,
      plan: cachedCompute(plans, state.entries, planDeployment),
      canContinue: state.entries.some(DeployAllEntries.isOpen),
      canRetry: state.entries.some(({ deployState }) => deployState.status === 'failed'),
    }),
    [state],
  )
}
