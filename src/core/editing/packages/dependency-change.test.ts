import { expect, test } from 'vitest'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { dependencyChangeOf, packageLoadFailure } from './dependency-change.ts'

const pinOf = (packageId: string, version: string): ProjectLockEntry => ({
  sourceKind: 'npm',
  packageId: PackageId.trusted(packageId),
  version,
  integrity: 'sha512-x',
  packageName: packageId,
  tarballUrl: '',
})

test('a change brings new pins in the place of old ones and names what is missing now', () => {
  const shop = { from: 'npm' } as const
  const change = dependencyChangeOf({
    before: buildProject({ game: {}, shop, chat: shop }),
    after: buildProject({ game: {}, shop: { ...shop, on: ['text'] } }),
    lockEntries: [pinOf('shop', '1.0.0'), pinOf('chat', '1.0.0')],
    recordedLockEntries: [pinOf('shop', '2.0.0')],
  })
  expect(change.lockEntries).toEqual([pinOf('shop', '2.0.0')])
  expect(change.newDependenciesNotInProject).toMatchObject([
    { dependentName: 'shop', dependencies: [{ packageId: 'text' }] },
  ])
})

test('every reason why a folder could not be read is told', () => {
  const failure = packageLoadFailure([
    {
      kind: 'validation',
      message: 'No package.json',
      localization: {
        messageKey: 'validation:adapters.packageManagement.load.packageJsonMissing',
        params: { folder: '/shop' },
      },
    },
  ])
  expect(failure).toMatchObject({
    error: { code: 'PACKAGE_NOT_LOADED' },
    diagnostics: [{ message: 'No package.json', metadata: { folder: '/shop' } }],
  })
})
