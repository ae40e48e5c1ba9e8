import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { inlineAssetGateFailures } from '#core/rows/checks/asset-gate.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { cachedInstanceValidation } from './instance-validation.ts'

const TYPES = {
  Price: { properties: { until: 'timestamp' } },
  Item: {
    properties: {
      price: { type: 'inline Price', bindingHint: 'assetDelivery', requirement: { kind: 'always' } },
      level: 'int32',
    },
  },
}

const SOUND = { price: { prop_until: '2030-01-01T00:00:00Z' } }
const BROKEN = { price: { prop_until: 'soon' } }

function failuresOf(project: ShortProject) {
  const built = buildProject(project)
  const type = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }
  const rows = composeProjectRows(built, type)
  if (rows.kind !== 'composed') throw new Error('The rows are not composed')
  const gate = {
    rows: rows.composition.rows,
    propertyIds: new Set([PropertyId.trusted('prop_price')]),
    listPath: [],
  }
  const failures = inlineAssetGateFailures(built, gate, (supplier) =>
    cachedInstanceValidation({ ...requirePackage(built, supplier.id), catalog: smallCatalog, type }),
  )
  return failures.map((failure) => [
    failure.supplier.id,
    failure.kind === 'valueInvalid' ? failure.row.instance.id : failure.reason,
  ])
}

type Rows = Readonly<Record<string, Readonly<Record<string, unknown>>>>

const base = (rows: Rows) => ({ types: TYPES, rows: { Item: rows } })
const event = (changes: Rows) => ({ on: ['base'], changes: { 'base.Item': changes } })

test.each<[string, ShortProject, readonly (readonly string[])[]]>([
  ['sound values, and a fault that no asset holds', { base: base({ sword: { ...SOUND, level: 'x' } }) }, []],
  [
    'values of the author, one of them missing',
    { base: base({ sword: SOUND, axe: BROKEN, bow: {} }) },
    [
      ['base', 'axe'],
      ['base', 'bow'],
    ],
  ],
  [
    'a value that another package writes over a sound one',
    { base: base({ sword: SOUND }), event: event({ sword: BROKEN }) },
    [['event', 'sword']],
  ],
  [
    'a broken value that another package replaces',
    { base: base({ sword: BROKEN }), event: event({ sword: SOUND }) },
    [],
  ],
])('%s', (_, project, expected) => {
  expect(failuresOf(project)).toEqual(expected)
})
