/*
 * Checks which inline values resolve to a shape and where the others are refused. Small type
 * tables become a project, the shape of Top is resolved from base, and the result is reduced to
 * names or to a refusal with a dotted path. The size limits are tested with generated chains of
 * types, disabled types with the two packages that contest a name.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortType } from '#fixtures/short-form/types.ts'
import { getProjectCanonicalContext } from './canonical-context.ts'
import { type InlineValueShape, inlineTypeResolverOf, resolveShape } from './inline-value-shape.ts'

/** Two packages name the type Torn otherwise. */
const torn: Readonly<Record<string, ShortPackage>> = {
  a: { on: ['base'], overlays: { Left: { of: 'base.Torn' } } },
  b: { on: ['base'], overlays: { Right: { of: 'base.Torn' } } },
}

/** Types in each other, each of them so many times in the one above. */
const nested = (levels: number, times: number): Readonly<Record<string, ShortType>> =>
  Object.fromEntries(
    Array.from({ length: levels }, (_, level) => {
      // With three levels and two times, Top has part0 and part1, both of type Level1, which in
      // turn has two parts of type Level2.
      const parts = Array.from({ length: times }, (_part, at) => [`part${at}`, `inline Level${level + 1}`] as const)
      // The last level ends the chain with a plain value, since there is no further type to point
      // to.
      const properties = level + 1 < levels ? Object.fromEntries(parts) : { price: 'int32' }
      return [level === 0 ? 'Top' : `Level${level}`, { properties }]
    }),
  )

/** The names of the members, or where and why there are none. */
function shapeOf(types: Readonly<Record<string, ShortType>>, keepDisabledMembers = false): unknown {
  // Torn and its two overlays are part of each of these projects, but matter only where Top
  // reaches Torn.
  const project = buildProject({ base: { types: { Torn: {}, ...types } }, ...torn })
  const { registry } = getProjectCanonicalContext(project)
  const shape = resolveShape(
    { kind: 'inline', targetTypeId: DomainTypeId.trusted('dt_Top') },
    {
      declaringPackageId: PackageId.trusted('base'),
      resolver: inlineTypeResolverOf(registry, project, { keepDisabledMembers }),
      memberPath: [],
      resolving: new Set(),
    },
  )
  if (shape.kind === 'success') return membersOf(shape.value)
  const { memberPath, refusal } = shape.error
  // A refusal of Top itself has an empty path and gives an empty text.
  return { ...refusal, at: memberPath.map(({ propertyName }) => propertyName).join('.') }
}

const membersOf = ({ members }: InlineValueShape): readonly unknown[] =>
  members.map((member) =>
    member.kind === 'inline'
      ? { [member.property.name]: membersOf(member.shape) }
      : `${member.kind} ${member.property.name}`,
  )

// Sizes are checked from the inside out, so the path ends at the innermost type that is too large.
// Ten levels of one part fail at Level1, which has nine. With eight levels of four parts, Level2
// has 3753 values and Level1 would have 5 + 4 × 3753 = 15017, over the limit of 5000. With sixty
// levels of three parts, Level53 has 2914 values and Level52 would have 4 + 3 × 2914 = 8746, hence
// 52 steps.
test.each<[string, Readonly<Record<string, ShortType>>, unknown]>([
  [
    'values and other shapes',
    { Top: { properties: { price: 'int32', part: 'inline Part' } }, Part: { properties: { next: 'ref Top' } } },
    ['value id', 'value price', { part: ['value id', 'value next'] }],
  ],
  ['no type yet', { Top: { properties: { part: 'inline' } } }, { kind: 'targetTypeMissing', at: 'part' }],
  [
    'a type that is gone',
    { Top: { properties: { part: 'inline Gone' } } },
    { kind: 'targetTypeUnavailable', at: 'part' },
  ],
  [
    'itself over another type',
    { Top: { properties: { part: 'inline Part' } }, Part: { properties: { top: 'inline Top' } } },
    { kind: 'selfContaining', at: 'part.top' },
  ],
  ['a composite key', { Top: { key: ['code'], properties: { code: 'string' } } }, { kind: 'keyedType', at: '' }],
  [
    'a list',
    { Top: { properties: { part: 'inline Part' } }, Part: { properties: { tags: 'string[]' } } },
    { kind: 'memberKindUnsupported', memberKind: 'list', at: 'part.tags' },
  ],
  ['more levels than the engine keeps', nested(10, 1), { kind: 'tooLarge', at: 'part0' }],
  ['more values than a row should have', nested(8, 4), { kind: 'tooLarge', at: 'part0' }],
  ['ever more values', nested(60, 3), { kind: 'tooLarge', at: Array(52).fill('part0').join('.') }],
])('an inline value with %s', (_, types, expected) => {
  expect(shapeOf(types)).toEqual(expected)
})

test('records may stand in each other as deep as the engine keeps them', () => {
  // Eight levels are exactly MOST_INLINE_LEVELS and must still pass.
  expect(shapeOf(nested(8, 1))).toEqual(['value id', { part0: expect.any(Array) }])
})

test('a member whose type is disabled can be kept, on any level', () => {
  // Torn stands one level below Part, so the test covers a disabled type that is not directly in
  // Top.
  const types = { Top: { properties: { part: 'inline Part' } }, Part: { properties: { torn: 'inline Torn' } } }
  expect(shapeOf(types)).toMatchObject({
    kind: 'compositionDisabled',
    reason: { kind: 'contestedTypeName' },
    packages: [{ packageId: 'a', editable: true }, { packageId: 'b' }],
    at: 'part.torn',
  })
  // Only the member torn is marked; part and its id stay usable.
  expect(shapeOf(types, true)).toEqual(['value id', { part: ['value id', 'compositionDisabled torn'] }])
})
