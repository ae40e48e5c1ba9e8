import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { referenceReach, storedRowTypesReaching } from './reference-reach.ts'

const ITEM = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

test('the reach of properties takes lists and the elements inside them along', () => {
  const properties = { a: 'ref Item', b: 'ref Shop[]', c: { elements: { d: 'ref Box', e: 'inline Box' } }, f: 'ref' }
  const { pkg } = requirePackage(buildProject({ base: { types: { Row: { properties } } } }), ITEM.packageId)
  const declared = pkg.domainTypes.toArray().flatMap((type) => type.declared.toArray())
  expect(referenceReach(declared)).toEqual({
    targetTypeIds: new Set(['dt_Item', 'dt_Shop', 'dt_Box']),
    holdsInlineValue: true,
  })
  expect(referenceReach(declared.slice(0, 2)).holdsInlineValue).toBe(false)
})

test('rows reach a type by references, and over all keys that take such a reference along', () => {
  const row = { r: {} }
  const project = buildProject({
    base: { types: { Item: {} } },
    game: {
      on: ['base'],
      overlays: { Gear: { of: 'base.Item' } },
      types: {
        // Reached only when the type after it is known to be.
        ByKeyOfKey: { properties: { x: 'ref ByKey' } },
        ByKey: { key: ['x'], properties: { x: 'ref Keyed' } },
        Keyed: { key: ['x'], properties: { x: 'ref Gear' } },
        Plain: { properties: { x: 'ref Item' } },
        ByPlain: { properties: { x: 'ref Plain' } },
        Inline: { properties: { x: 'inline Plain' } },
        NoRows: { properties: { x: 'ref Item' } },
      },
      rows: { ByKeyOfKey: row, ByKey: row, Keyed: row, Plain: row, ByPlain: row, Inline: row },
    },
  })
  const reaching = storedRowTypesReaching(project, [ITEM])
  expect(reaching.map(({ pkg, type }) => [pkg.id, type.domainTypeId])).toEqual(
    ['ByKeyOfKey', 'ByKey', 'Keyed', 'Plain', 'Inline'].map((name) => ['game', `dt_${name}`]),
  )
  expect(storedRowTypesReaching(project, [])).toEqual([])
})
