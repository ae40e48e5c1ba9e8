import type { InstallField, RegistryFailureReason } from '#core/contract/registry-failure.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { MessageContext } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

type ReasonOf<Kind extends RegistryFailureReason['kind']> = Extract<RegistryFailureReason, { readonly kind: Kind }>

/** Whether the cause says something that its remedy does not. */
const KEEPS_CAUSE: Readonly<Record<RegistryFailureReason['kind'], boolean>> = {
  cancelled: false,
  commitVersionOutsideRange: false,
  httpStatus: true,
  invalidInput: false,
  noPackageJson: false,
  noVersionSatisfies: false,
  packageIdNotInRepository: false,
  packageNotFound: false,
  rateLimited: false,
  registryNotSet: true,
  timedOut: true,
  unreachable: true,
  upstreamInvalid: true,
  varnVersionUnsupported: false,
}

/** The host and the window read these reasons strictly, so that the kind tells the rest. */
export const isRegistryFailureReason = (reason: unknown): reason is RegistryFailureReason =>
  isPlainObject(reason) && typeof reason.kind === 'string' && Object.hasOwn(KEEPS_CAUSE, reason.kind)

/** Cause and remedy of a failure, or its English message where there is no reason. */
export function registryFailureLines(t: Translate, { message, reason }: MessageContext): readonly string[] {
  if (isRegistryFailureReason(reason)) return [formatRegistryFailureCause(t, reason), editorRemedy(t, reason)]
  return typeof message === 'string' ? [message] : []
}

const CAUSE = 'validation:registryFailure.cause'

/** Why a package could not be fetched. */
export function formatRegistryFailureCause(t: Translate, reason: RegistryFailureReason): string {
  switch (reason.kind) {
    case 'unreachable':
    case 'timedOut':
    case 'upstreamInvalid':
    case 'rateLimited':
    case 'cancelled':
    case 'registryNotSet':
      return t(`${CAUSE}.${reason.kind}`)
    case 'invalidInput':
      return t(`${CAUSE}.invalidInput.${reason.field}`, { value: reason.value })
    case 'packageNotFound':
      return t(`${CAUSE}.${reason.registry === 'npm' ? 'npmPackageNotFound' : 'githubRepositoryNotFound'}`, {
        name: reason.name,
      })
    case 'noVersionSatisfies':
      return noVersionCause(t, reason)
    case 'httpStatus':
      return t(`${CAUSE}.httpStatus`, { status: reason.status })
    case 'noPackageJson': {
      const place = reason.commitOrigin === 'named' ? 'AtCommit' : 'AtDefaultBranchHead'
      return t(`${CAUSE}.noPackageJson${place}`, atCommit(reason))
    }
    case 'commitVersionOutsideRange':
    case 'varnVersionUnsupported':
    case 'packageIdNotInRepository':
      return t(`${CAUSE}.${reason.kind}`, atCommit(reason))
    default:
      return assertNever(reason)
  }
}

const atCommit = <Reason extends { readonly commitSha: string }>({ commitSha, ...params }: Reason) => ({
  ...params,
  commit: commitSha,
})

function noVersionCause(t: Translate, reason: ReasonOf<'noVersionSatisfies'>): string {
  const { registry, name, range, publishedCount, latestVersion } = reason
  if (publishedCount === 0) return t(`${CAUSE}.noVersionPublished.${registry}`, { name })
  return latestVersion === undefined
    ? t(`${CAUSE}.noVersionSatisfies`, { name, range })
    : t(`${CAUSE}.noVersionSatisfiesLatest`, { name, range, latestVersion })
}

const REMEDY = 'validation:registryFailure.remedy'

const fieldLabel = (t: Translate, field: InstallField): string => t(`common:installField.${field}`)

/** What to do about it where the package's source was entered. */
export function editorRemedy(t: Translate, reason: RegistryFailureReason): string {
  const label = (field: InstallField) => fieldLabel(t, field)
  switch (reason.kind) {
    case 'unreachable':
    case 'timedOut':
    case 'upstreamInvalid':
    case 'varnVersionUnsupported':
    case 'packageIdNotInRepository':
    case 'cancelled':
      return t(`${REMEDY}.${reason.kind}`)
    case 'registryNotSet': {
      const { setting, settingsFile, variable } = reason
      return t(`${REMEDY}.registryNotSet`, { setting, settingsFile, variable })
    }
    case 'invalidInput':
      return t(`${REMEDY}.correctField`, { field: label(reason.field) })
    case 'packageNotFound':
      return reason.registry === 'npm'
        ? t(`${REMEDY}.checkNpmName`, { field: label('packageName') })
        : t(`${REMEDY}.checkRepository`, { owner: label('owner'), repo: label('repo') })
    case 'noVersionSatisfies':
      return t(`${REMEDY}.chooseRange`, { field: label('versionRange') })
    case 'commitVersionOutsideRange':
      return t(`${REMEDY}.admitCommitVersion`, { field: label('versionRange'), version: reason.version })
    case 'noPackageJson':
      return t(`${REMEDY}.${reason.commitOrigin === 'named' ? 'pushCommit' : 'nameSubdirectory'}`, {
        field: label('subdirectory'),
      })
    case 'httpStatus':
    case 'rateLimited':
      return retryRemedy(t, reason)
    default:
      return assertNever(reason)
  }
}

/** From here on the fault lies with the source. */
const SERVER_ERROR_STATUS = 500

const RESET_TIME_FORMAT = { dateStyle: 'medium', timeStyle: 'short' } as const

export function retryRemedy(t: Translate, reason: ReasonOf<'httpStatus' | 'rateLimited'>): string {
  if (reason.kind === 'httpStatus') {
    return t(`${REMEDY}.${reason.status >= SERVER_ERROR_STATUS ? 'waitAWhile' : 'checkPublic'}`)
  }
  const time = new Date(reason.resetAt ?? Number.NaN)
  return Number.isNaN(time.getTime())
    ? t(`${REMEDY}.waitAWhile`)
    : t(`${REMEDY}.waitUntil`, { time, formatParams: { time: RESET_TIME_FORMAT } })
}
