/*
 * Tests how `withSentValues` replaces row ids in fixed arguments and conditions when the overlay
 * in `event` gives rows new ids, and that it returns the same project where there is no overlay.
 * What was replaced is read from the snapshot of the first package.
 */
import { expect, test } from 'vitest'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { withSentValues } from './sent-values.ts'

/**
 * The condition compares the property `kind` with a row id; `gone` matches no row of Kind.
 */
const naming = (value: string) => ({
  type: 'int32',
  requirement: {
    kind: 'conditional',
    condition: { kind: 'neq', propertyName: 'kind', value },
    requiredWhenMet: false,
  },
})

const base: ShortPackage = {
  types: {
    Kind: { properties: { word: 'string' } },
    Item: { properties: { kind: 'ref Kind', power: naming('gold'), weight: naming('gone') } },
  },
  // The id under which the first row is sent is the one that the second one stores.
  rows: { Kind: { gold: { word: 'iron' }, iron: { word: 'fe' }, tin: { word: 'tin' } } },
  transforms: {
    pay: {
      parameters: { kind: { type: { kind: 'ref', targetTypeId: 'dt_Kind' } }, word: 'string' },
      outputs: [{ transform: 'pay', arguments: { kind: 'static gold', word: 'static gold' } }],
    },
  },
}
/**
 * Keyed by `word`, row `gold` is sent as `iron` and row `iron` as `fe`.
 */
const event = { on: ['base'], overlays: { Kind: { of: 'base.Kind', key: ['word'] } } }

test('fixed values name rows by the ids under which they are sent, once', () => {
  const project = buildProject({ base, event })
  const sent = withSentValues(project)
  // A second run that replaced again would turn `iron` into `fe`.
  expect(withSentValues(sent)).toBe(sent)
  const [pkg] = sent
  const { actionTransforms, domainTypes } = packageToSnapshotDto(pkg ?? expect.fail('The project has a package'))
  // Only the argument of reference type changes; the plain string `gold` stays.
  expect(actionTransforms[0]?.outputs[0]).toMatchObject({
    invocation: { arguments: [{ source: { value: 'iron' } }, { source: { value: 'gold' } }] },
  })
  // In a cell that id means the other row.
  expect(domainTypes[1]?.declared.map(({ requirement }) => requirement)).toMatchObject([
    { kind: 'never' },
    { condition: { kind: 'neq', value: 'gold' } },
    { condition: { kind: 'neq', value: 'gone' } },
  ])
})

test('a condition knows a row by both of its ids', () => {
  const rows = { Kind: { gold: { word: 'au' } } }
  const [pkg] = withSentValues(buildProject({ base: { ...base, rows }, event }))
  const { domainTypes } = packageToSnapshotDto(pkg ?? expect.fail('The project has a package'))
  // No other row is stored as `au`, so both ids can only mean this row and the condition must
  // exclude both.
  expect(domainTypes[1]?.declared[1]?.requirement).toMatchObject({
    condition: { kind: 'and', children: [{ value: 'gold' }, { value: 'au' }] },
  })
})

test('it is the same project where no other package gives ids', () => {
  const project = buildProject({ base })
  expect(withSentValues(project)).toBe(project)
})
