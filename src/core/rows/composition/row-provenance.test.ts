import { expect, test } from 'vitest'
import { enumerateInlineElementRows } from '#core/model/instances/inline-element-rows.ts'
import { resolveInlineElementSlot } from '#core/model/instances/inline-element-slot.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { compositionOf, ITEM } from '#fixtures/composed-rows.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { assignEmbeddedElementPositions, compositionCellProvenance, referenceReadCell } from './row-provenance.ts'

const [GIFTS, SHOP] = ['prop_gifts', 'prop_shop'].map(PropertyId.trusted)

const project = buildProject({
  a: {
    types: {
      Shop: {},
      Item: {
        properties: { shop: 'ref Shop', gifts: { elements: { code: 'string', shop: 'ref Shop' }, key: ['code'] } },
      },
    },
    rows: { Item: { r: { shop: 'main', gifts: [] } } },
  },
  b: { on: ['a'], changes: { 'a.Item': { r: { gifts: [{ code: 'x', shop: 'main' }] } } } },
})
const composition = compositionOf(project)

test('a cell comes from the author, and one of a list element from the package that overrides the list', () => {
  if (GIFTS === undefined || SHOP === undefined) throw new Error('unresolved')
  const [host] = composition.rows
  const bound = requirePackage(project, ITEM.packageId)
  const { resolved } = bound.requireTypeResolution(bound.pkg, ITEM.domainTypeId)
  const slot = Result.unwrap(resolveInlineElementSlot(resolved, ITEM, [GIFTS]))
  const [element] = host === undefined ? [] : enumerateInlineElementRows(host.instance, slot).rows
  if (host === undefined || element === undefined) throw new Error('the fixture has an element')
  const cellOf = (row: MountedRow) =>
    referenceReadCell(compositionCellProvenance({ composition, inputIndex: 0, row, hostType: ITEM }), SHOP)
  expect(cellOf(MountedRow.of(host.instance))).toMatchObject({
    kind: 'known',
    source: { kind: 'ordinary', type: ITEM },
    supplierPackageId: 'a',
  })
  expect(cellOf(element)).toMatchObject({
    kind: 'known',
    source: { kind: 'inlineElement', hostType: ITEM, propertyPath: [GIFTS] },
    authorPackageId: 'a',
    supplierPackageId: 'b',
  })
})

test('elements stand behind those of earlier sources, parent by parent', () => {
  const rows = (...ids: readonly string[]) => ({
    kind: 'rows' as const,
    rows: ids.map((text) => ({ parentKey: text.slice(0, 1), instanceId: text.slice(1) })),
  })
  const sources = [{ kind: 'onePerParent' as const }, rows('Px', 'Py', 'Qx'), rows('Pb', 'Qa', 'Pa', 'Qa', 'Qb')]
  const { lookupPosition, positionOf } = assignEmbeddedElementPositions(sources, 2)
  expect([positionOf('P', 'b'), positionOf('P', 'a'), positionOf('Q', 'b')]).toEqual([3, 4, 4])
  expect(lookupPosition('Q', 'a')).toEqual({ kind: 'ambiguous' })
  expect(lookupPosition('P', 'x')).toEqual({ kind: 'missing' })
  expect(() => assignEmbeddedElementPositions(sources, 0)).toThrow('must have kind "rows", got "onePerParent"')
})
