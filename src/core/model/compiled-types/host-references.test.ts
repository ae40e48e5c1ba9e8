/*
 * Checks how the properties of a type are grouped into references, with an owner lookup made up by
 * the test in place of a project's type index.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { collectHostRefs } from './host-references.ts'

test('references are grouped by the type that they mean, under each package that may define it', () => {
  const properties = { first: 'ref Shop', gone: 'ref Old', code: 'string', all: 'ref Shop[]', second: 'ref Shop' }
  const project = buildProject({ game: { types: { Item: { properties } } } })
  const item = project.getPackage(PackageId.trusted('game'))?.domainTypes.get(DomainTypeId.trusted('dt_Item'))
  const definerPackageIds = [PackageId.trusted('east'), PackageId.trusted('west')]
  const refs = collectHostRefs(item?.declared ?? [], (_, typeId) =>
    typeId === 'dt_Shop' ? { kind: 'ambiguous', ownerPackageIds: definerPackageIds } : { kind: 'notFound' },
  )
  // `code` is no reference, `all` is a list and `gone` has no definer, so `first` and `second`
  // remain; both packages get an equal entry, since neither is preferred.
  const ref = { refPropertyNames: ['first', 'second'], target: { kind: 'definerAmbiguous', definerPackageIds } }
  expect([...refs]).toEqual([
    ['east/dt_Shop', ref],
    ['west/dt_Shop', ref],
  ])
})
