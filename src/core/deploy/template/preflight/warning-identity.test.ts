/*
 * Checks that the identity key of a warning ignores the package name inside its nested error but
 * still follows the message of the underlying failure.
 */
import { expect, test } from 'vitest'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { CLANS } from '#fixtures/deploy-warnings.ts'
import { buildWarningIdentityKey } from './warning-identity.ts'

const skipped = (packageName: string, message = 'gone'): MasterDataBuildWarning => {
  // `packageId` stays `core` throughout, so the name and the message are the only things that vary
  // between the warnings.
  const failure = { packageId: 'core', packageName, error: ApplicationError.storageError(message), subjects: [] }
  const { resourceId, modelName } = CLANS
  const error = ApplicationError.projectGenerationFailed([failure])
  return { kind: 'resourceKeyResolutionSkipped', resourceId, modelName, reason: 'targetResolverFailed', error }
}

test('a warning stays the same when a package in its cause gets another name', () => {
  expect(buildWarningIdentityKey(skipped('Core'))).toBe(buildWarningIdentityKey(skipped('Renamed')))
  expect(buildWarningIdentityKey(skipped('Core'))).not.toBe(buildWarningIdentityKey(skipped('Core', 'locked')))
})
