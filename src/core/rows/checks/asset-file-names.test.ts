/*
 * Checks which row ids would lead to one asset file, first through whole projects built from
 * fixtures, then on the naming function alone.
 */
import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { assetFileNameOf, collectAssetFileNameRefusals } from './asset-file-names.ts'

const LABEL = { label: { type: 'string', bindingHint: 'assetDelivery' } }
const SIDE = { type: 'string', requirement: { kind: 'always' }, bindingHint: 'masterData' }

test('rows whose ids differ only in letter case or in signs would share an asset, also from several packages', () => {
  // Plain has no assetDelivery property, so A and a are not reported; carp shares its name with no
  // other row.
  const project = buildProject({
    base: {
      types: { Item: { properties: LABEL }, Plain: {} },
      rows: { Item: { 'big-fish': {} }, Plain: { A: {}, a: {} } },
    },
    event: {
      on: ['base'],
      overlays: { Item: { of: 'base.Item' } },
      rows: { Item: { 'Big.Fish': {}, carp: {} } },
    },
  })
  expect(collectAssetFileNameRefusals(project, smallCatalog)).toMatchObject([
    {
      typeName: 'Item',
      propertyNames: [],
      groups: [
        {
          fileName: 'big-fish',
          rows: [
            { rowId: 'big-fish', authorPackageId: 'base' },
            { rowId: 'Big.Fish', authorPackageId: 'event' },
          ],
        },
      ],
    },
  ])
})

test('elements of a list would share an asset, and name the way to their list', () => {
  // side is the key of the elements and ends their ids: sword.left and sword.LEFT meet in one
  // name, sword.right does not.
  const parts = { elements: { side: SIDE, ...LABEL }, key: ['side'] }
  const project = buildProject({
    game: {
      types: { Item: { properties: { parts } } },
      rows: { Item: { sword: { parts: [{ side: 'left' }, { side: 'LEFT' }, { side: 'right' }] } } },
    },
  })
  expect(collectAssetFileNameRefusals(project, smallCatalog)).toMatchObject([
    {
      typeName: 'Item',
      propertyNames: ['parts'],
      groups: [{ rows: [{ rowId: 'sword.left' }, { rowId: 'sword.LEFT' }] }],
    },
  ])
})

test('an accent that is typed as a sign of its own makes no other file', () => {
  // Both spellings become the same text under NFC normalization.
  expect(assetFileNameOf('cafe\u0301')).toBe(assetFileNameOf('caf\u00e9'))
})

test('a row that is called like a device of Windows has an asset that can lie there', () => {
  // console only begins like a device name, so it gets no underscore.
  expect(['LPT1', 'con', 'console'].map(assetFileNameOf)).toEqual(['lpt1_', 'con_', 'console'])
})

test('rows with the longest ids have assets of their own, whose names file systems take', () => {
  // Each id takes 80 × 3 + 1 = 241 bytes, above the limit of 200, so names are cut to 40
  // characters. The differing last letter is lost in the cut; the hash of the whole name keeps the
  // two apart.
  const names = ['a', 'b'].map((end) => assetFileNameOf('剣'.repeat(80) + end))
  expect(new Set(names).size).toBe(2)
  for (const name of names) expect(Buffer.byteLength(`${name}.asset.meta`)).toBeLessThan(255)
})
