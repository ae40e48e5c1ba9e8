/*
 * Turns a validation error with an installation code into a headline and detail lines, or into
 * undefined for other codes. The code selects the headline's key, refined by the context or detail
 * where one code has several texts, and the context fills in the parameters once raw values have
 * been made readable. The details follow in a fixed order: why a fetch failed, what holds or would
 * free the installed package, and how to use that package as it is. Nothing is kept between calls.
 */
import { NameList } from '#core/messages/name-list.ts'
import { shortened } from '#core/messages/shown-value.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { InstalledPackageRelease } from '#core/model/project/installation/installed-release.ts'
import type { MessageContext, TaggedRecord, TypedValidationError } from '#core/values/errors/application-error.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import { assertNever } from '#core/values/invariant.ts'
import { registryFailureLines } from './registry-failure.ts'

type InstallArea =
  | 'importSource'
  | 'localPackage'
  | 'packageDirectoryName'
  | 'packageIdRename'
  | 'packageInstall'
  | 'packageInstallPlan'
  | 'remotePackage'

/**
 * Run-time twin of InstallArea. The Record type keeps the two alike, so the guard below accepts
 * the same codes as the InstallCode type.
 */
const AREAS: Readonly<Record<InstallArea, true>> = {
  importSource: true,
  localPackage: true,
  packageDirectoryName: true,
  packageIdRename: true,
  packageInstall: true,
  packageInstallPlan: true,
  remotePackage: true,
}

/** Codes of refused installations, updates and renames of packages. */
export type InstallCode = Extract<ValidationCode, `${InstallArea}.${string}` | 'emptyPackageSourceField'>

/**
 * "remotePackage.lockConflict" is judged by "remotePackage", the part before the first dot. The
 * code for an empty source field has no area, so it is compared by itself.
 */
const isInstallCode = (code: ValidationCode): code is InstallCode =>
  code === 'emptyPackageSourceField' || Object.hasOwn(AREAS, code.split('.')[0] ?? '')

/** Why a package was not installed, updated or renamed, and what to do; nothing for errors of other areas. */
export function installErrorParts(
  t: Translate,
  error: TypedValidationError,
): { readonly headline: string; readonly details: readonly string[] } | undefined {
  const { code, context = {}, detail } = error
  if (!isInstallCode(code)) return undefined
  // The readable values are spread last so that they replace the raw ones of the same name; in the
  // other order the reader would see the bare source kind.
  const headline = t(textOf(code, error), { ...context, ...shownContext(t, context) })
  // The cause is read for this code alone. Spreading an undefined cause gives an empty object, so
  // a missing one does not throw here.
  const causes = code === 'packageInstall.dependencyNotFetched' ? registryFailureLines(t, { ...error.cause }) : []
  return { headline, details: [...causes, ...releaseLines(t, context, detail)] }
}

/**
 * Codes with several texts have a case that appends the last part of the key; the default uses the
 * code as it stands. A lock conflict with a lockedVersion becomes
 * "validation:remotePackage.lockConflict.content", and without one it ends in "location". A code
 * that gains variants needs a case here, or its key would name a group instead of a text.
 */
function textOf(code: InstallCode, { context = {}, detail }: TypedValidationError): TextKey {
  switch (code) {
    case 'emptyPackageSourceField':
      return 'validation:packageInstall.sourceMissing'
    case 'packageInstall.dependencyClosesCycle': {
      const cause = detail?.cause
      // The two known causes serve as the end of the key themselves. Anything else, including a
      // missing detail, takes newDependency, so an unknown value is not built into a key.
      const isContent = cause === 'installedContents' || cause === 'broughtDependencies'
      return `validation:${code}.${isContent ? cause : 'newDependency'}`
    }
    case 'remotePackage.installedPackageUnsatisfied':
      return `validation:${code}.${context.commitSha === undefined ? 'versionRange' : 'commitSha'}`
    case 'remotePackage.lockConflict':
      return `validation:${code}.${context.lockedVersion === undefined ? 'location' : 'content'}`
    case 'remotePackage.lockDuplicate':
      return `validation:${code}.${context.reusableLocation === undefined ? 'ambiguous' : 'reusable'}`
    default:
      return `validation:${code}`
  }
}

const SOURCE_KINDS: Readonly<Record<PackageSource['kind'], TextKey>> = {
  project: 'common:packageSourceKind.project',
  bundled: 'common:packageSourceKind.bundled',
  npm: 'common:packageSourceKind.npm',
  github: 'common:packageSourceKind.github',
  localFile: 'common:packageSourceKind.localFile',
}

/**
 * A kind that is not in the table fails here and is shown raw, rather than looked up without a
 * key.
 */
const isSourceKind = (kind: unknown): kind is PackageSource['kind'] =>
  typeof kind === 'string' && Object.hasOwn(SOURCE_KINDS, kind)

/**
 * Spreading false adds nothing, so a field that is missing or of another type is left out and the
 * caller's raw value stands. That is why a cycle given as a ready string passes unchanged, while
 * an array is joined with arrows.
 */
const shownContext = (t: Translate, { sourceKind, cyclePath, id }: MessageContext): MessageContext => ({
  ...(isSourceKind(sourceKind) && { sourceKind: t(SOURCE_KINDS[sourceKind]) }),
  ...(typeof id === 'string' && { id: shortened(id) }),
  ...(Array.isArray(cyclePath) && { cyclePath: cyclePath.join(' → ') }),
})

/** How the installed package can leave the project, or be used as it is. */
function releaseLines(t: Translate, context: MessageContext, detail: TaggedRecord | undefined): readonly string[] {
  // Each part below is an empty list when its data is missing, so the lines that remain keep their
  // order.
  const { declaringPackages } = context
  return [
    ...(Array.isArray(declaringPackages)
      ? [t('validation:packageRelease.declaringPackages', { packages: NameList.format(t, declaringPackages) })]
      : []),
    ...(isRelease(detail) ? [releaseLine(t, detail)] : []),
    ...reuseLines(t, context),
  ]
}

type Release = Extract<
  InstalledPackageRelease,
  { readonly kind: 'keptByReadOnlyPackages' | 'unreferencedInstalledPackage' | 'dependencyDeletions' }
>

const RELEASES: Readonly<Record<Release['kind'], true>> = {
  dependencyDeletions: true,
  keptByReadOnlyPackages: true,
  unreferencedInstalledPackage: true,
}

/**
 * A detail can be of another kind, such as dependencyCycleCause, which has no release line; it
 * must be held back here, before the switch in releaseLine.
 */
const isRelease = (detail: TaggedRecord | undefined): detail is Release =>
  detail !== undefined && Object.hasOwn(RELEASES, detail.kind)

function releaseLine(t: Translate, release: Release): string {
  switch (release.kind) {
    case 'dependencyDeletions': {
      // Each deletion becomes a phrase that names the package and the dependency it would drop;
      // the phrases are then listed within one sentence.
      const removals = release.deletions.map(({ targetPackageId, dependencyPackageId }) =>
        t('validation:remotePackage.dependencyRemoval', { package: targetPackageId, dependency: dependencyPackageId }),
      )
      return t('validation:packageRelease.dependencyDeletions', { removals: NameList.format(t, removals) })
    }
    case 'keptByReadOnlyPackages':
      return t('validation:packageRelease.keptByReadOnlyPackages', { keptBy: NameList.format(t, release.packageIds) })
    case 'unreferencedInstalledPackage':
      return t('validation:packageRelease.unreferencedInstalledPackage')
    default:
      // Compiles only while the cases above cover each kind of Release, so a new kind is noticed
      // before it runs.
      return assertNever(release)
  }
}

const REUSE = 'validation:installedPackageReuseRepair'

/** Who cannot be rid of the installed package can add that one. */
function reuseLines(t: Translate, context: MessageContext): readonly string[] {
  // The installed location decides whether there is any advice; the other fields only shape it.
  if (context.installedLocation === undefined) return []
  const place = context.installedSubdirectory === undefined ? 'github' : 'githubSubdirectory'
  // Without an owner the npm wording is used and "place" is ignored; with one, a subdirectory
  // decides between the two GitHub wordings.
  const step = t(`${REUSE}.${context.installedOwner === undefined ? 'npm' : place}`, context)
  // With a requested range, the finished step becomes a parameter of a longer sentence that tells
  // the reader to leave the range out, since the installed version does not meet it.
  return [context.requestedRange === undefined ? step : t(`${REUSE}.withoutRange`, { ...context, step })]
}
