import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { DeployStackName } from './stack-name.ts'

const candidate = (id: string, stackName: string, kind = 'ready') => ({
  packageId: PackageId.trusted(id),
  packageName: stackName,
  stackName,
  preparation: { kind },
})

test('every package of a shared stack is refused, in their order; one that is not ready does not count', () => {
  const refusals = DeployStackName.refusalsOf([
    candidate('a', 'Spring event'),
    candidate('shop', 'Shop'),
    candidate('b', ' Spring  event '),
    candidate('blocked', 'Spring event', 'blocked'),
    candidate('c', 'Spring-event'),
  ])
  const others = refusals.map(({ packageId, problem }) => [
    packageId,
    problem.kind === 'shared' && problem.packages.map((other) => other.packageId),
  ])
  expect(others).toEqual([
    ['a', ['b', 'c']],
    ['b', ['a', 'c']],
    ['c', ['a', 'b']],
  ])
})

test.each([
  ['イベント', 'invalidCharacters'],
  ['a'.repeat(129), 'tooLong'],
  ['  ', 'empty'],
])('the stack name %j is refused: %s', (stackName, error) => {
  const [refusal] = DeployStackName.refusalsOf([candidate('a', stackName), candidate('b', 'Shop')])
  expect(refusal).toEqual({ packageId: 'a', packageName: stackName, stackName, problem: { kind: 'invalid', error } })
})
