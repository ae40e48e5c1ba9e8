import { expect, test } from 'vitest'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { judgeLoaderCtorLiteral, partitionLoaderCtorLiteralBindings } from './loader-constructor-literals.ts'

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

test.each([
  ['friend/FollowUser', 'withProfile', 'static', true],
  ['friend/FollowUser', 'withProfile', 'domainProperty', false],
  // A field of the record, although the loader takes the key too.
  ['friend/FollowUser', 'userId', 'static', false],
  ['guild/Guild', 'orderBy', 'static', true],
  ['guild/Guild', 'nothing', 'static', false],
])('a binding of %s %s of the kind %s goes to the loader: %s', (path, parameterName, kind, isLiteral) => {
  const model = catalogModel(path)
  const { ctorLiteralBindings } = partitionLoaderCtorLiteralBindings({
    model,
    catalog: realCatalog,
    properties: Result.unwrap(realCatalog.resolveResourceModelProperties(model, 'userData')),
    bindings: [{ kind, parameterName }],
  })
  expect(ctorLiteralBindings.length > 0).toBe(isLiteral)
})
