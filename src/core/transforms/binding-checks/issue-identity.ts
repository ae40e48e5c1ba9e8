import { diagnosticMountLabelIdentity } from '#core/model/canonical-types/mount-labels.ts'
import { arrayMembershipRefusalIdentity } from '#core/rows/binding-access/array-membership-adoption.ts'
import { ApplicationError, type TaggedRecord } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { BindingValidationError } from './binding-issues.ts'
import type { BindingValidationWarning, ResourceWarning } from './binding-warnings.ts'

type ExternalContextWarning = Extract<ResourceWarning, { readonly code: 'externalBindingContextUnavailable' }>

/**
 * Text that two findings share when they are the same one, though packages, types or labels got other names since.
 * Also the key by which a finding is counted once.
 */
export const bindingValidationIssueIdentity = (issue: BindingValidationError | BindingValidationWarning): string =>
  DomainFingerprint.canonicalize(identityValue(issue))

/** What a binding error adds to the identity of an application error that holds it. */
export const bindingErrorKey = (error: TaggedRecord): string =>
  DomainFingerprint.canonicalize(isBindingValidationError(error) ? withReducedCause(error) : error)

const isBindingValidationError = (error: TaggedRecord): error is BindingValidationError =>
  error.kind === 'global' || error.kind === 'perParameter'

function identityValue(issue: BindingValidationError | BindingValidationWarning): unknown {
  switch (issue.kind) {
    case 'global':
    case 'perParameter':
      return withReducedCause(issue)
    case 'resourceWarning':
      if (issue.code === 'externalBindingContextUnavailable') return externalBindingContextIdentity(issue)
      if (issue.code !== 'arrayMembershipUnadopted') return issue
      return { ...issue, blocker: arrayMembershipRefusalIdentity(issue.blocker) }
    case 'transformValidationWarning': {
      const { kind, transformError, parameterName, actionProperty, entryIndex } = issue
      return { kind, transformError, parameterName, actionProperty, entryIndex }
    }
    case 'requiredPropertyMissing':
    case 'requiredPropertySkipped':
    case 'sourceStateWarning':
    case 'typeCompatibilityWarning':
    case 'orphanActionProperty':
    case 'fixedUser':
    case 'loaderConstructorLiteralIgnored':
    case 'incompleteActionProgram':
    case 'domainInstanceUnavailable':
      return issue
    default:
      return assertNever(issue)
  }
}

export function externalBindingContextIdentity(warning: ExternalContextWarning): unknown {
  switch (warning.reason) {
    case 'mountPathRequired':
    case 'parentResourceNotFound':
      return warning
    case 'parentMissingMountPath':
    case 'parentNonLocalMountPath':
      return { ...warning, expectedType: warning.expectedType && diagnosticMountLabelIdentity(warning.expectedType) }
    case 'parentMountTypeMismatch':
      return {
        ...warning,
        actualType: diagnosticMountLabelIdentity(warning.actualType),
        expectedType: diagnosticMountLabelIdentity(warning.expectedType),
      }
    default:
      return assertNever(warning)
  }
}

/** The cause names packages, and their names may change. */
const withReducedCause = (error: BindingValidationError): unknown =>
  'cause' in error ? { ...error, cause: ApplicationError.identityValue(error.cause, bindingErrorKey) } : error
