/*
 * Resolves the element type of one inline list as seen from different packages. `left` and `right`
 * both extend `Perk` of `base`, and `game` depends on both, so the view from `game` has to merge
 * two declarations while the view from `base` has one.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { resolveListInlineElement } from './lineage-properties.ts'

/**
 * `shared` is an int32 in `left` and a string in `right`, so its type in the result shows which
 * declaration won.
 */
const project = buildProject({
  base: {
    types: {
      Perk: { properties: { level: 'int32' } },
      Player: { properties: { name: 'string', perks: { type: 'inline Perk[]', bindingHint: 'userData' } } },
      Other: { properties: { name: 'string' } },
    },
    userData: {
      Players: {
        model: 'shop/Purchase',
        mount: 'Player',
        bindings: { a: 'Player.name', b: 'Other.name', c: 'Player.gone' },
      },
    },
  },
  left: { on: ['base'], overlays: { Perk: { of: 'base.Perk', properties: { shared: 'int32', left: 'int32' } } } },
  right: { on: ['base'], overlays: { Perk: { of: 'base.Perk', properties: { shared: 'string' } } } },
  game: { on: ['left', 'right'] },
  broken: { overlays: { Lost: { of: 'gone.Lost' } } },
})
const bindPackage = (id: string) => requirePackage(project, PackageId.trusted(id))
const mount = (reference: string) => Result.unwrap(MountPath.restore(mountPathOf(reference)))

// The site is resolved in `base`, which declares the list, while the second argument decides whose
// view of the type is taken.
test('the records of a list have what all declarations in reach give their type, the first package first', () => {
  const site = bindPackage('base').resolveMountPathToSite(mount('Player'))
  if (site === undefined) throw new Error('no site')
  const list = {
    site,
    propertyId: PropertyId.trusted('prop_perks'),
    targetTypeId: DomainTypeId.trusted('dt_Perk'),
  }
  const element = resolveListInlineElement(list, bindPackage('game'))
  // The third entry names the package whose declaration supplied the property to the merge, not
  // the one that first declared it: `prop_level` comes from `base` but is listed under `left`.
  const declared = element?.properties.ordered.map(({ id, type }) => [
    id,
    'primitiveType' in type && type.primitiveType,
    element.declarationOf.get(id)?.declaration.packageId,
  ])
  expect(declared).toEqual([
    ['id', 'string', 'left'],
    ['prop_level', 'int32', 'left'],
    ['prop_shared', 'int32', 'left'],
    ['prop_left', 'int32', 'left'],
  ])
  // `base` doesn't see the overlays of its dependents, so only `id` and `prop_level` remain.
  expect(resolveListInlineElement(list, bindPackage('base'))?.properties.ordered).toHaveLength(2)
  expect(
    resolveListInlineElement({ ...list, targetTypeId: DomainTypeId.trusted('dt_Gone') }, bindPackage('base')),
  ).toBe(undefined)
})
