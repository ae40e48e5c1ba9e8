import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { RestoreError } from './restore-error.ts'
import { RestoreRejection } from './restore-rejection.ts'

test('a file may have any number of broken elements', () => {
  const broken = { path: [0], element: null, error: RestoreError.invalidField([0], 'binding') }
  const rejections: RestoreRejection[] = []
  const part = { ...Result.success('rest'), rejections: Array.from({ length: 200_000 }, () => broken) }
  expect(RestoreRejection.collectAt(['declaredBindings'], part, rejections)).toEqual(Result.success('rest'))
  expect(rejections).toHaveLength(part.rejections.length)
  expect(rejections[0]?.path).toEqual(['declaredBindings', 0])
})
