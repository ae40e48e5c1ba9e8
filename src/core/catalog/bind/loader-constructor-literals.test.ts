import { expect, test } from 'vitest'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { judgeLoaderCtorLiteral } from './loader-constructor-literals.ts'

test.each([
  ['friend/FollowUser', 'withProfile', true, { kind: 'valid', value: true }],
  [
    'friend/FollowUser',
    'withProfile',
    'true',
    { kind: 'invalid', problem: { kind: 'typeMismatch', expectedType: 'boolean', actualType: 'string' } },
  ],
  [
    'guild/Guild',
    'orderBy',
    'name',
    {
      kind: 'invalid',
      problem: { kind: 'partialDefault', defaultedBy: ['GuildArrayLoader'], notDefaultedBy: ['GuildLoader'] },
    },
  ],
  ['friend/FollowUser', 'targetUserId', 'u1', { kind: 'undefaulted' }],
])('the loaders of %s with %s fixed to %s', (model, parameter, value, judgement) => {
  const slots = realCatalog.bind.getLoaderCtorLiteralSlots(catalogModel(model))
  const parameterName = KvxActionParameterName.trusted(parameter)
  expect(judgeLoaderCtorLiteral(slots, { parameterName, value })).toEqual(judgement)
})
