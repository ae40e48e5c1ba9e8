/*
 * Checks which property of `Player` supplies the key for a mapping, or why none does. The targets
 * are `Player` itself, types that it refers to and types that it does not. Each row names a target
 * and a key property and expects either the name of the chosen property or the whole error.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf, propertyIdOf } from '#fixtures/short-form/references.ts'
import { evaluateZuqRefKeyMappingTarget } from './zuq-ref-targets.ts'

const userData = (type: string) => ({ type, bindingHint: 'userData' })
/**
 * `Player` is laid out to reach each error: `code` is its key, `note` lacks the user data hint,
 * two refs lead to `Quest` and none leads to `Rank`.
 */
const project = buildProject({
  base: { types: { Guild: {} } },
  game: {
    on: ['base'],
    types: {
      Item: {},
      Quest: {},
      Rank: {},
      Player: {
        key: ['code'],
        properties: {
          code: 'string',
          title: userData('string'),
          level: userData('int32'),
          note: 'string',
          item: userData('ref Item'),
          first: userData('ref Quest'),
          second: userData('ref Quest'),
          guild: userData('ref Guild'),
        },
      },
    },
  },
})
const game = requirePackage(project, PackageId.trusted('game'))
const mount = (reference: string) => Result.unwrap(MountPath.restoreDomainType(mountPathOf(reference)))
const propertyId = (name: string) => PropertyId.trusted(propertyIdOf(name))

// For a target that is `Player` itself the chosen property is the named one, as with `title`. For
// another type it is the ref that leads there: `Item` by `id` gives `item`, and `base.Guild` gives
// `guild` across packages.
test.each([
  ['Player', 'title', 'title'],
  ['Player', 'id', { code: 'ownIdentity' }],
  ['Player', 'gone', { code: 'ownPropertyMissing', propertyId: 'prop_gone' }],
  ['Player', 'code', { code: 'compositeKeyMember', propertyName: 'code' }],
  ['Player', 'level', { code: 'notStringAssignable', propertyName: 'level' }],
  ['Player', 'note', { code: 'masterAuthored', propertyName: 'note' }],
  ['Item', 'id', 'item'],
  ['base.Guild', 'id', 'guild'],
  ['Item', 'title', { code: 'foreignNonIdKey' }],
  ['Rank', 'id', { code: 'noRefToTarget' }],
  ['Quest', 'id', { code: 'ambiguousRefToTarget', propertyNames: ['first', 'second'] }],
  ['Gone', 'id', { code: 'targetUnresolvable' }],
])('the key that names %s by %s', (target, name, expected) => {
  // The site is that of `Player` in each row, so only the target of the mapping varies.
  const site = game.resolveMountPathToSite(mount('Player'))
  if (site === undefined) throw new Error('no site')
  const mapping = { targetMountPath: mount(target), targetKeyPropertyId: propertyId(name) }
  const judgement = evaluateZuqRefKeyMappingTarget(mapping, site, game)
  // The error is compared with its facts, so the order of `propertyNames` counts too.
  expect(judgement.kind === 'success' ? judgement.value.name : judgement.error).toEqual(expected)
})
