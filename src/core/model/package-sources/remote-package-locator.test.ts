import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { RemotePackageLocator } from './remote-package-locator.ts'

const items = { kind: 'github', owner: 'acme', repo: 'items' } as const

test('a locator holds its texts trimmed and nothing that was not given', () => {
  const located = Result.unwrap(RemotePackageLocator.create({ ...items, commitSha: ' 4f2a ' }))
  expect(located).toStrictEqual({ ...items, commitSha: '4f2a' })
  expect(RemotePackageLocator.create({ kind: 'npm', packageName: '@acme/items' })).toEqual(
    Result.success({ kind: 'npm', packageName: '@acme/items' }),
  )
})

test.each([
  [{ ...items, subdirectory: '  ', commitSha: '' }, 'gitHubSubdirectory'],
  [{ ...items, commitSha: '' }, 'gitHubCommitSha'],
  [{ ...items, owner: '', subdirectory: '' }, 'gitHubOwner'],
])('%j is refused for its first blank text', (given, field) => {
  expect(RemotePackageLocator.create(given)).toEqual(Result.failure({ kind: 'emptySourceField', field }))
})
