import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { DeployStackName } from './stack-name.ts'

const candidate = (id: string, stackName: string) => ({
  packageId: PackageId.trusted(id),
  packageName: stackName,
  stackName,
})

test('every package of a shared stack is refused, also when the other one is not sent now', () => {
  const refusals = DeployStackName.refusalsOf(
    [candidate('a', 'Spring event'), candidate('shop', 'Shop'), candidate('b', ' Spring  event ')],
    [candidate('blocked', 'Spring-event'), candidate('twin', 'Twin'), candidate('twin2', 'Twin')],
  )
  const others = refusals.map(({ packageId, problem }) => [
    packageId,
    problem.kind === 'shared' && problem.packages.map((other) => other.packageId),
  ])
  expect(others).toEqual([
    ['a', ['b', 'blocked']],
    ['b', ['a', 'blocked']],
  ])
})

test('no package is sent to the stack that holds the credentials of the game', () => {
  expect(DeployStackName.refusalsOf([candidate('a', ' default')])).toMatchObject([{ problem: { kind: 'reserved' } }])
})

test.each([
  ['イベント', 'invalidCharacters'],
  ['a'.repeat(129), 'tooLong'],
  ['  ', 'empty'],
])('the stack name %j is refused: %s', (stackName, error) => {
  const [refusal] = DeployStackName.refusalsOf([candidate('a', stackName), candidate('b', 'Shop')])
  expect(refusal).toEqual({ packageId: 'a', packageName: stackName, stackName, problem: { kind: 'invalid', error } })
})
