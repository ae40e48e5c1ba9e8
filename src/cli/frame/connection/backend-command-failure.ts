/*
 * Turns a failure of the backend into the failure that a command reports. The code and the
 * context, which is what the command was doing, together choose an opening sentence and a remedy;
 * advice to try again may follow, and the backend's detailed reasons come last. The functions that
 * choose the remedy test codes in order, so an earlier match hides later ones.
 */
import { CliFailure } from '#cli/frame/cli-result.ts'
import { entryText } from '#cli/frame/terminal-text.ts'
import { COMMAND_NAME } from '#core/values/app-identity.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { BackendFailure } from '#host/backend/backend-failure.ts'
import { type CredentialSource, credentialRemedy, oneTimeCodeRemedy } from './credential-remedies.ts'

/** What a command was doing when the backend failed. */
export type BackendFailureContext =
  | {
      readonly kind: 'connecting'
      /** Where the refused credentials came from; absent once the sign-in has been accepted. */
      readonly credentialStep?: CredentialSource
      /**
       * Reaches only the remedy for OTP_REQUIRED, which differs when a one-time code was sent and
       * refused.
       */
      readonly codeGiven?: boolean
    }
  | { readonly kind: 'listingStacks' }
  | {
      readonly kind:
        | 'readingStack'
        | 'readingOutputs'
        | 'sendingTemplate'
        | 'deletingStack'
        | 'waitingForStack'
        | 'waitingForDeletion'
      readonly stackName: string
    }

/** What is known of a backend failure; one that was reported by the stack watch has no details. */
type ReportedFailure = Pick<BackendFailure, 'message' | 'details' | 'retryAfterSeconds'> & { readonly code: string }

/** Troubles of the backend that usually pass. */
const PASSING_CODES: ReadonlySet<string> = new Set(['TIMEOUT', 'RATE_LIMITED', 'SERVICE_UNAVAILABLE'])

/** The failure of a command that the backend let down. It keeps the backend's code. */
export function backendCommandFailure(failure: ReportedFailure, context: BackendFailureContext): CliFailure {
  const { code, message, details = [], retryAfterSeconds } = failure
  const reasons = details.map((detail) => `${detail.component}: ${detail.message}`)
  // A wait of 30 gives "Try again in 30 seconds."; without one the advice is "Try again later."
  const wait = retryAfterSeconds === undefined ? 'later' : `in ${retryAfterSeconds} seconds`
  // A rejected request that comes without reasons points to the address, whatever the context.
  // Entries that are undefined are dropped below, so a code without a remedy leaves no gap in the
  // text.
  const sentences = [
    `${describeContext(context, WITHOUT_ANSWER.has(code))}: ${message}.`,
    reasons.length === 0 && code === 'REQUEST_REJECTED' ? CHECK_ADDRESS : remedyOf(code, context),
    PASSING_CODES.has(code) || retryAfterSeconds !== undefined ? `Try again ${wait}.` : undefined,
  ]
  // The kind is `operation` even for refused credentials, so the exit status is 1 and not 2. The
  // sentences form the first line, and each reason starts a line of its own. The reasons also go
  // along as detail, which is left out when there are none.
  return CliFailure.operation(
    code,
    [
      sentences.filter((sentence) => sentence !== undefined).join(' '),
      ...reasons.map((reason) => entryText(reason, '  ')),
    ].join('\n'),
    reasons.length === 0 ? undefined : reasons,
  )
}

/** Without an answer nobody knows whether KVX has begun. */
function describeContext(context: BackendFailureContext, isUnanswered: boolean): string {
  switch (context.kind) {
    case 'connecting':
      return context.credentialStep === undefined ? 'The connection to KVX failed' : 'The sign-in to KVX failed'
    case 'listingStacks':
      return 'The stacks could not be listed'
    case 'readingStack':
      return `The status of stack ${context.stackName} could not be read`
    case 'readingOutputs':
      return `The outputs of stack ${context.stackName} could not be read`
    case 'sendingTemplate':
      // Only sending and deleting change a stack, so only they must admit that the request may
      // have taken effect.
      return isUnanswered
        ? `The template may or may not have reached stack ${context.stackName}`
        : `The template could not be sent to stack ${context.stackName}`
    case 'deletingStack':
      return isUnanswered
        ? `The deletion of stack ${context.stackName} may or may not have begun`
        : `Stack ${context.stackName} could not be deleted`
    case 'waitingForStack':
      return `The wait for stack ${context.stackName} ended early`
    case 'waitingForDeletion':
      return `The wait for the deletion of stack ${context.stackName} ended early`
    // Every kind is handled above, so a kind added to the context without a case here fails the
    // type check.
    default:
      return assertNever(context)
  }
}

function remedyOf(code: string, context: BackendFailureContext): string | undefined {
  if (context.kind === 'connecting') return connectingRemedy(code, context)
  if (context.kind === 'listingStacks') return requestRemedy(code)
  const { kind, stackName } = context
  // Comes before the test for waiting, so a stack that is gone is answered with the list of stacks
  // and not with a status command that would fail as well.
  if (code === 'NOT_FOUND') return `${COMMAND_NAME} stack list names the stacks that exist.`
  const isWaiting = kind === 'waitingForStack' || kind === 'waitingForDeletion'
  const isChanging = kind === 'sendingTemplate' || kind === 'deletingStack'
  const whereItStands = `${COMMAND_NAME} stack status --stack ${stackName} shows where it stands`
  // While waiting, every other code ends here, NETWORK and expired sign-ins included: the work may
  // go on without the command, so its status matters first. For a change this holds only when the
  // answer is missing.
  if (isWaiting || (isChanging && WITHOUT_ANSWER.has(code))) return `${whereItStands}.`
  if (isChanging && code === 'CONFLICT') {
    return `If the stack is still changing, run the command again once it has settled: ${whereItStands}.`
  }
  return requestRemedy(code)
}

/**
 * TIMEOUT and SERVICE_UNAVAILABLE are also passing codes. A template sent into a TIMEOUT therefore
 * "may or may not have reached" its stack, and the text names the status command before "Try again
 * later."
 */
const WITHOUT_ANSWER: ReadonlySet<string> = new Set(['NETWORK', 'TIMEOUT', 'ANSWER_UNREADABLE', 'SERVICE_UNAVAILABLE'])

/**
 * The fallback for codes that mean the same in whatever context they occur. Undefined means that
 * there is nothing to advise.
 */
function requestRemedy(code: string): string | undefined {
  if (code === 'NETWORK') return CHECK_CONNECTION
  if (code === 'PROJECT_TOKEN_EXPIRED' || code === 'AUTH_EXPIRED') return 'Run the command again to sign in anew.'
  if (code === 'PERMISSION_DENIED') return 'Use another account, or ask an administrator of the KVX project.'
  return code === 'UNKNOWN' || code === 'ANSWER_UNREADABLE' ? CHECK_ADDRESS : undefined
}

function connectingRemedy(
  code: string,
  { credentialStep, codeGiven = false }: Extract<BackendFailureContext, { kind: 'connecting' }>,
): string | undefined {
  // These two codes say nothing about the credentials, so they are settled before the sign-in step
  // is looked at.
  if (code === 'NETWORK') return CHECK_CONNECTION
  if (code === 'ANSWER_UNREADABLE') return CHECK_ADDRESS
  // After the sign-in NOT_FOUND points to the project; during it, further down, the same code
  // points to the address.
  if (credentialStep === undefined) {
    return code === 'NOT_FOUND' ? 'Check --project or KVX_PROJECT.' : requestRemedy(code)
  }
  if (code === 'OTP_REQUIRED') return oneTimeCodeRemedy(credentialStep, codeGiven)
  if (code === 'AUTH_FAILED') return credentialRemedy(credentialStep)
  // Whatever has no sign-in, or answers it with nonsense, is not KVX.
  return code === 'NOT_FOUND' || code === 'UNKNOWN' ? CHECK_ADDRESS : undefined
}

/**
 * Declared below the functions that use it, which works because they read it only when called,
 * after the module has loaded.
 */
const CHECK_ADDRESS = 'Check KVX_ENDPOINT, the region and the network.'

const CHECK_CONNECTION =
  "Check KVX_ENDPOINT, the region, the network and the certificate: this computer must trust the server's " +
  'certificate; behind a proxy set NODE_EXTRA_CA_CERTS.'
