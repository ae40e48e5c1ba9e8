import { expect, test } from 'vitest'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import type { ShortOverlay, ShortType } from '#fixtures/short-form/types.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { getProjectCanonicalContext } from './canonical-context.ts'

const base = (item: ShortType = {}): ShortPackage => ({
  types: { Item: { properties: { code: 'string', price: 'int32' }, ...item } },
})

const overlay = (overlay: Partial<ShortOverlay> = {}, name = 'Item', on: readonly string[] = []): ShortPackage => ({
  on: ['base', ...on],
  overlays: { [name]: { of: 'base.Item', ...overlay } },
})

/** The class of Item: who generates it under which name, with which properties. */
function classOf(project: ShortProject) {
  const { registry } = getProjectCanonicalContext(buildProject(project), smallCatalog)
  const type = { packageId: PackageId.trusted('base'), domainTypeId: 'dt_Item' as DomainTypeId }
  const composition = registry.compositionForType(type)
  if (composition?.kind !== 'composed') return composition?.source
  const identity = registry.identityForType(type)
  const emitter = identity && registry.emitterForIdentity(identity)?.emitterPackageId
  const { effectiveProperties } = composition.snapshot.resolved
  return `${emitter}.${registry.canonicalNameForType(type)}: ${effectiveProperties.ordered.map(({ name }) => name).join()}`
}

const bonus = { properties: { bonus: 'int32' } }
const rate = { properties: { rate: 'int32' } }

test.each<[string, ShortProject, unknown]>([
  ['overlays that add nothing', { base: base(), a: overlay() }, 'base.Item: id,code,price'],
  ['an overlay that adds something', { base: base(), a: overlay(), b: overlay(bonus) }, 'b.Item: id,code,price,bonus'],
  [
    'two overlays that add something',
    { base: base(), c: overlay(bonus), b: overlay(rate) },
    'b.Item: id,code,price,rate,bonus',
  ],
  ['a new name', { base: base(), a: overlay(bonus), b: overlay({}, 'Ware') }, 'b.Ware: id,code,price,bonus'],
  [
    'two new names',
    { base: base({ key: ['code'] }), a: overlay({ key: ['price'] }, 'Good'), b: overlay({ key: 'suppress' }, 'Ware') },
    expect.objectContaining({ kind: 'contestedTypeName' }),
  ],
  [
    'two new names, one in a package above the other',
    { base: base(), a: overlay({}, 'Good'), b: overlay({}, 'Ware', ['a']) },
    'b.Ware: id,code,price',
  ],
  [
    'two properties of one name',
    { base: base(), a: overlay(bonus), b: overlay({ properties: { bonus: { type: 'int32', id: 'prop_other' } } }) },
    expect.objectContaining({
      kind: 'contributorPropertyConflict',
      causes: [expect.objectContaining({ packageId: 'a' }), expect.objectContaining({ packageId: 'b' })],
    }),
  ],
])('the class of a type with %s', (_, project, expected) => {
  expect(classOf(project)).toEqual(expected)
})
