import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { STORED_PROJECTIONS } from '#fixtures/stored-bindings.ts'
import { UserDataProjection, UserDataProjectionBindings } from './user-data-projection.ts'

const { arrayMembership, keyProjection } = STORED_PROJECTIONS
const named = (stored: object, parameterName: string) =>
  Result.unwrap(UserDataProjection.restore({ ...stored, parameterName }))
const keys = (...names: string[]) => names.map((name) => named(keyProjection, name))
const memberships = (...names: string[]) => names.map((name) => named(arrayMembership, name))

test('a parameter may have one projection of each kind', () => {
  const projections = UserDataProjectionBindings.of([...keys('a', 'b', 'a'), ...memberships('a', 'b', 'b')])
  expect(projections.collectStructuralErrors().map(({ parameterName }) => parameterName)).toEqual(['b', 'a'])
})
