import { Dialog as Primitive } from 'radix-ui'
import { create } from 'zustand'
import type { DeployTarget } from '#core/contract/backend.ts'
import type { UnityEnvironmentReply } from '#core/contract/unity-channels.ts'
import { isSignInExpired } from '#core/deploy/sending/stack-status-watch.ts'
import { fromKvxIpcPromise } from '#core/messages/deploy/backend-result.ts'
import { unityProjectRefusalLines } from '#core/messages/generation/unity-refusals.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DIALOG_BACKDROP_CLASSES, DIALOG_BOX_CLASSES, keepOpenForDraft } from '#ui/kit/dialogs/dialog-frame.ts'
import { showError, showWarning } from '#ui/kit/notices/toasts.tsx'
import { kvxAccountAdapter } from '#ui/shell/backend/account-adapter.ts'
import { deployTargets } from '#ui/shell/backend/deploy-stores.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { oneByOne } from '#ui/shell/one-by-one.ts'
import type { TabIdentity } from '#ui/shell/workspace/tab-snapshot.ts'
import { SignInDialog } from '#ui/views/deploy/dialogs/sign-in-dialog.tsx'

type EnvironmentOwner = Pick<TabIdentity, 'projectId' | 'projectPath'>

type Question = { readonly target: DeployTarget; readonly answer: (isSignedIn: boolean) => void }

const useSignInQuestion = create<{ readonly question: Question | null }>()(() => ({ question: null }))

const askToSignIn = (target: DeployTarget): Promise<boolean> =>
  new Promise((resolve) =>
    useSignInQuestion.setState({
      question: {
        target,
        answer(isSignedIn) {
          useSignInQuestion.setState({ question: null })
          resolve(isSignedIn)
        },
      },
    }),
  )

/**
 * Lets the game in the Unity project sign in where it cannot yet: designers have no terminal to do that. Only the host
 * sees the secret. Without a published game there is nothing to sign in to. There is room for one question at a time.
 */
export const completeEnvironment = oneByOne(
  ({ projectId }: EnvironmentOwner) => projectId,
  async (project) => {
    try {
      await writeMissingEnvironment(project)
    } catch (thrown) {
      // The files are written all the same.
      showError(hostFailure(thrown))
    }
  },
)

async function writeMissingEnvironment({ projectId, projectPath }: EnvironmentOwner): Promise<void> {
  const linked = await requireHostBridge().getLinkedUnityProject({ projectCapabilityId: projectId })
  const target = deployTargets().targets[projectPath]
  if (linked.kind !== 'linked' || linked.environmentFile !== null || target === undefined) return
  let acquired = await kvxAccountAdapter.acquireForDeploy(target)
  if (acquired.kind === 'failure' && isSignInExpired(acquired.error)) {
    if (!(await askToSignIn(target))) return
    acquired = await kvxAccountAdapter.acquireForDeploy(target)
  }
  if (acquired.kind === 'failure') return showError(acquired.error)
  const session = acquired.value
  try {
    await tellOfEnvironment(await session.writeUnityEnvironment(projectId))
  } finally {
    session.release()
  }
}

async function tellOfEnvironment(reply: UnityEnvironmentReply): Promise<void> {
  switch (reply.kind) {
    case 'success':
    case 'unlinked':
      return
    case 'refused':
      return showWarning((t) => unityProjectRefusalLines(reply.refusal, t).join('\n'), { id: 'unity-environment' })
    case 'backendFailed': {
      const failed = await fromKvxIpcPromise<never>(Promise.resolve({ success: false, error: reply.error }))
      if (failed.kind === 'failure') showError(failed.error)
      return
    }
    default:
      return assertNever(reply)
  }
}

/** Asks for a sign-in while the Unity project is updated. */
export function EnvironmentSignIn() {
  const { question } = useSignInQuestion()
  if (question === null) return null
  const { target, answer } = question
  return (
    <Primitive.Root open onOpenChange={() => answer(false)}>
      <Primitive.Portal>
        <Primitive.Overlay className={DIALOG_BACKDROP_CLASSES} />
        <Primitive.Content
          className={DIALOG_BOX_CLASSES}
          data-testid="environment-sign-in"
          onEscapeKeyDown={keepOpenForDraft}
          onInteractOutside={(event) => event.preventDefault()}
        >
          <SignInDialog
            isExpired={false}
            dismiss={() => answer(false)}
            signIn={async (credentials) => {
              const signedIn = await kvxAccountAdapter.signIn({
                ...credentials,
                region: credentials.region ?? target.region,
              })
              if (signedIn.kind === 'failure') return signedIn.error
              answer(true)
              return undefined
            }}
          />
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
