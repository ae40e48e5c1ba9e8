/*
 * Checks the wording of refused installations in two ways: a sweep that renders each code in each
 * language, and exact comparisons of two English results with their details. The sweep combines
 * one plain context per code with variants whose context or detail leads to other words for the
 * same code. It asks only for a headline that is not empty, so the exact tests are the ones that
 * pin down the order and content of the detail lines.
 */
import { expect, test } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import {
  ApplicationError,
  type TypedValidationError,
  typedValidationError,
} from '#core/values/errors/application-error.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { type InstallCode, installErrorParts } from './install-refusal.ts'

const packageId = 'shop'
const dependency = { package: 'game', dependencyPackageId: 'shop' }
/**
 * A closed path repeats its first id at the end, so that it reads "game → shop → game" once
 * joined.
 */
const cyclePath = ['game', 'shop', 'game']

/** What each refusal carries. */
const CONTEXTS: Readonly<Record<InstallCode, TypedValidationError['context']>> = {
  emptyPackageSourceField: undefined,
  'importSource.packageNotReachable': { package: 'shop' },
  'importSource.typeNotFound': { package: 'shop', typeId: 'dt_1' },
  'localPackage.sourceKindConflict': { packageId, sourceKind: 'npm' },
  'localPackage.sourcePathMissing': { packageId },
  'localPackage.sourcePathNotAbsolute': { packageId, sourcePath: 'shop' },
  'packageDirectoryName.collision': { directory: 'shop', conflictingId: 'Shop' },
  'packageDirectoryName.nameTooLong': { name: 'shop', bytes: 241, maxBytes: 240 },
  'packageDirectoryName.noFileNameCharacters': {},
  'packageDirectoryName.ofAuthor': { id: 'Shop' },
  'packageDirectoryName.reservedName': { name: 'aux' },
  'packageIdRename.dependencyCycle': { cycle: 'game → shop → game' },
  'packageIdRename.externalReferences': { externalPackage: 'shop' },
  'packageInstall.dependencyClosesCycle': { ...dependency, cyclePath },
  'packageInstall.dependencyNotFetched': { dependencyPackageId: 'chat', dependedBy: 'shop' },
  'packageInstallPlan.bundledIdMismatch': { packageId, importedPackageId: 'chat' },
  'packageInstallPlan.cycle': { packageId, cyclePath, rootPackageId: 'game' },
  'packageInstallPlan.duplicateNode': { packageId },
  'packageInstallPlan.unknownDependency': { packageId, sourcePackageId: 'game' },
  'packageInstallPlan.unknownSelectedPackage': { packageId },
  'remotePackage.dependencyConflict': dependency,
  'remotePackage.fetchIdMismatch': { packageId, fetchedPackageId: 'chat' },
  'remotePackage.fetchLockMismatch': { packageId },
  'remotePackage.fetchSourceMismatch': { packageId },
  'remotePackage.fetchVersionMismatch': { packageId, version: '1.0.0', fetchedVersion: '1.0.1' },
  'remotePackage.installedPackageUnsatisfied': { ...dependency, versionRange: '^2.0.0', installedVersion: '1.0.0' },
  'remotePackage.lockConflict': { packageId },
  'remotePackage.lockDuplicate': { packageId, lockedLocation: 'shop, old-shop' },
  'remotePackage.lockMissing': { packageId },
  'remotePackage.registryBusy': undefined,
  'remotePackage.registryResolutionExpired': { minutes: '10' },
  'remotePackage.registryResolutionLimit': { limit: '100' },
  'remotePackage.registryTimeLimit': { seconds: '300' },
  'remotePackage.reuseSourceConflict': { packageId, sourceKind: 'github' },
  'remotePackage.reuseVersionConflict': { packageId, existingVersion: '1.0.0', version: '2.0.0' },
}

/**
 * Cases that the code alone does not reach. CONTEXTS carries no details, so there a closed cycle
 * gets the newDependency text; the two causes here reach the other two. In the same way commitSha,
 * lockedVersion and reusableLocation each switch their code to its second text. The last entry
 * keeps its headline but adds lines for the declaring packages and the release, which are rendered
 * on the way although only the headline is compared.
 */
const VARIANTS: readonly TypedValidationError[] = [
  ...['installedContents', 'broughtDependencies'].map((cause) =>
    typedValidationError({
      code: 'packageInstall.dependencyClosesCycle',
      context: { ...dependency, cyclePath },
      detail: { kind: 'dependencyCycleCause', cause },
    }),
  ),
  typedValidationError({
    code: 'remotePackage.installedPackageUnsatisfied',
    context: { ...dependency, commitSha: 'c2', installedCommit: 'c1', installedVersion: '1.0.0' },
  }),
  typedValidationError({ code: 'remotePackage.lockConflict', context: { packageId, lockedVersion: '1.0.0' } }),
  typedValidationError({
    code: 'remotePackage.lockDuplicate',
    context: { packageId, lockedLocation: 'shop, old-shop', reusableLocation: 'shop' },
  }),
  typedValidationError({
    code: 'localPackage.sourceKindConflict',
    context: { packageId, sourceKind: 'project', declaringPackages: ['game'] },
    detail: { kind: 'unreferencedInstalledPackage' },
  }),
]

test.each(LANGUAGES)('every refused installation has its text in %s', async (language) => {
  const t = await strictTranslator(language)
  // Object.keys gives plain strings; this guard wins back the code type without a cast, and each
  // key passes it.
  const isCode = (code: string): code is InstallCode => Object.hasOwn(CONTEXTS, code)
  const plain = Object.keys(CONTEXTS)
    .filter(isCode)
    .map((code) => typedValidationError({ code, context: CONTEXTS[code] }))
  // The pattern needs at least one character, so an empty headline fails.
  for (const error of [...plain, ...VARIANTS]) expect(installErrorParts(t, error)?.headline).toMatch(/./)
})

/**
 * Awaited once while the module loads and shared by the tests below; the sweep above has its own t
 * for each language, which hides this one.
 */
const t = await strictTranslator('en')

test('a package that cannot leave can be used as it is', () => {
  // Each part of the context feeds a different line. The source kind ends up in the headline as
  // "from GitHub", and the detail gives the reason why the package has to stay. Owner, repository
  // and subdirectory make the instruction to add the folder, which the requested range then wraps
  // in the remark that ^2.0.0 does not include 1.0.0.
  const error = typedValidationError({
    code: 'remotePackage.reuseSourceConflict',
    context: {
      packageId,
      sourceKind: 'github',
      installedLocation: 'studio/shop/base',
      installedOwner: 'studio',
      installedRepo: 'shop',
      installedSubdirectory: 'base',
      requestedRange: '^2.0.0',
      installedVersion: '1.0.0',
    },
    detail: { kind: 'keptByReadOnlyPackages', packageIds: ['guild', 'season'] },
  })
  expect(installErrorParts(t, error)).toEqual({
    headline: 'The project already has a package "shop" from another source (from GitHub).',
    details: [
      'It cannot leave the project, because read-only packages need it: guild, season.',
      'To use the one that the project has, add the folder base of studio/shop from GitHub, without a version range: ^2.0.0 does not include 1.0.0',
    ],
  })
})

test('a dependency that could not be fetched is named with the cause and what to do', () => {
  // The registry error has to travel as the cause: for this code, the detail lines are taken from
  // there and not from the context.
  const cause = ApplicationError.registryError('Status 404', { kind: 'packageNotFound', registry: 'npm', name: 'chat' })
  const context = { dependencyPackageId: 'chat', dependedBy: 'shop' }
  const error = typedValidationError({ code: 'packageInstall.dependencyNotFetched', context, cause })
  // Calls the general entry point instead of installErrorParts, so the whole way from error to
  // shown text is compared.
  expect(errorWordingIn({ translations: t }).errorParts(error)).toEqual({
    headline: '"chat", which "shop" needs, could not be fetched.',
    details: [
      'There is no public npm package chat.',
      'Check "Package name": it may be misspelled, or the package may be private.',
    ],
  })
})
