import type { StackUpsertOutcome } from '#core/contract/backend.ts'
import type { StackChangeSet } from '#core/contract/deploy-channels.ts'
import type { UnityEnvironmentReply } from '#core/contract/unity-channels.ts'
import type { StackStatusPort } from '#core/deploy/sending/stack-status-watch.ts'
import { fromKvxIpcPromise } from '#core/messages/deploy/backend-result.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'

/** What a stack is to have. */
export type StackTemplate = { readonly stackName: string; readonly yaml: string }

/** Right to deploy to one region of a project, until it is released. The host ends it with the page at the latest. */
export type DeploySession = {
  compare(template: StackTemplate): Promise<Result<StackChangeSet, DisplayError>>
  send(template: StackTemplate): Promise<Result<StackUpsertOutcome, DisplayError>>
  stack(stackName: string): StackStatusPort
  /** Lets the game in the Unity project of a project sign in. Only the host sees its secret. */
  writeUnityEnvironment(projectCapabilityId: string): Promise<UnityEnvironmentReply>
  release(): void
}

export function openDeploySession(sessionId: string): DeploySession {
  const host = requireHostBridge()
  return {
    compare: ({ stackName, yaml }) => fromKvxIpcPromise(host.deployPreviewChangeSet({ sessionId, stackName, yaml })),
    send: ({ stackName, yaml }) => fromKvxIpcPromise(host.deploySendTemplate({ sessionId, stackName, yaml })),
    stack: (stackName) => ({
      getStackStatus: () => fromKvxIpcPromise(host.deployGetStackStatus({ sessionId, stackName })),
      describeEvents: () => fromKvxIpcPromise(host.deployListStackEvents({ sessionId, stackName })),
    }),
    writeUnityEnvironment: (projectCapabilityId) => host.writeUnityEnvironment({ projectCapabilityId, sessionId }),
    release() {
      // A page that cannot say so any more is asked by the host.
      host.deployReleaseSession({ sessionId }).catch((reason) => console.warn('[deploy] No release:', reason))
    },
  }
}
