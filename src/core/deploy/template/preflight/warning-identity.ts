/*
 * Turns a build warning into a string key by canonicalizing a reduced form of it. Where a warning
 * carries an application error as its cause, that error is replaced by its identity; warnings
 * without such a cause are passed on with their fields intact.
 */
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { applicationErrorIdentity, DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** Equal for warnings that say the same, whatever packages and types are called in their causes. */
export const buildWarningIdentityKey = (warning: MasterDataBuildWarning): string =>
  DomainFingerprint.canonicalize(identityOf(warning))

function identityOf(warning: MasterDataBuildWarning): object {
  switch (warning.kind) {
    case 'bindingSlotIssue': {
      const { cause, ...rest } = warning
      return { warning: rest, cause }
    }
    case 'resourceKeyResolutionSkipped': {
      if (warning.reason !== 'targetResolverFailed') return warning
      const { error, ...rest } = warning
      return { warning: rest, error: applicationErrorIdentity(error) }
    }
    case 'refTargetNotFound': {
      if (warning.reason !== 'targetRowsUnresolvable') return warning
      const { cause, ...rest } = warning
      return { warning: rest, cause: applicationErrorIdentity(cause) }
    }
    case 'expressionEvalError': {
      const { error, ...rest } = warning
      if (error.code !== 'EXPR_AGGREGATION_SOURCE_UNRESOLVED') return { warning: rest, error }
      // Keeps three parts of this error: the mount becomes its resolution key and the nested cause
      // its identity, while other fields of the error stay out of the key.
      const { code, mount, cause } = error
      return {
        warning: rest,
        error: { code, mount: MountPath.toResolutionKey(mount), cause: applicationErrorIdentity(cause) },
      }
    }
    default:
      return warning
  }
}
