/*
 * Checks which issues are reported for the key of type `A` in a package `game`, first case by case
 * and then over large webs of references. The small cases pin the codes and the details that go
 * with them. The large ones bound only the number of issues, and they finish in reasonable time
 * only if each walk enters a type once.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortType } from '#fixtures/short-form/types.ts'
import {
  type CompositeKeyResolvabilityIssue,
  validateCompositeKeyResolvability,
} from './composite-key-resolvability.ts'

type Types = Readonly<Record<string, ShortType>>

/** Of the type `A`. */
function issuesOf(types: Types): readonly CompositeKeyResolvabilityIssue[] {
  // The target and the lookup come from the same bound package, so every reference is read as
  // `game` reads it.
  const bound = requirePackage(buildProject({ game: { types } }), PackageId.trusted('game'))
  const target = bound.requireTypeResolution(bound.pkg, DomainTypeId.trusted('dt_A'))
  return validateCompositeKeyResolvability({ target, lookup: bound.createRefTargetIdentityLookup() })
}

/** All properties make up the key. */
const keyed = (properties: Readonly<Record<string, string>>): ShortType => ({
  key: Object.keys(properties),
  properties,
})

const type = (name: string) => ({ packageId: 'game', domainTypeId: `dt_${name}` })
/**
 * The same type in the other shape: a requested target names the declaring package and the target
 * type, whereas a `chain` holds package and type keys as `type` builds them.
 */
const refTarget = (name: string) => ({ declaringPackageId: 'game', targetTypeId: `dt_${name}` })
const member = (name: string) => ({ memberPropertyId: `prop_${name}`, memberName: name })

// Expected issues list only the fields that matter to the case. For the circular key, the chain
// starts with the owner `A`, goes through `B` and ends with `A` again, because the owner counts as
// being on the way from the start.
test.each<[string, Types, readonly object[]]>([
  ['plain members', { A: keyed({ code: 'string', count: 'int32' }) }, []],
  [
    'a member that the type lacks',
    { A: { key: ['gone'] } },
    [{ code: 'compositeKeyUnknownMember', memberPropertyId: 'prop_gone' }],
  ],
  [
    'a fraction',
    { A: keyed({ x: 'float32' }) },
    [{ code: 'compositeKeyPrimitiveTypeUnsupported', primitiveType: 'float32', ...member('x') }],
  ],
  [
    'a reference without a target',
    { A: keyed({ x: 'ref' }) },
    [
      {
        code: 'compositeKeyRefTargetUnset',
        holderTypeName: 'A',
        holderPropertyName: 'x',
        holderPackageId: 'game',
        holderIsMember: true,
        ...member('x'),
      },
    ],
  ],
  [
    'references that end without a target',
    { A: keyed({ x: 'ref B' }), B: keyed({ y: 'ref' }) },
    [{ code: 'compositeKeyRefTargetUnset', holderTypeName: 'B', holderPropertyName: 'y', holderIsMember: false }],
  ],
  [
    'a reference to a type that is gone',
    { A: keyed({ x: 'ref Gone' }) },
    [{ code: 'compositeKeyRefTargetMissing', refTarget: refTarget('Gone'), ...member('x') }],
  ],
  [
    'a type that refers back',
    { A: keyed({ x: 'ref B' }), B: keyed({ y: 'ref A' }) },
    [{ code: 'compositeKeyRefersCircular', refTarget: refTarget('A'), chain: [type('A'), type('B'), type('A')] }],
  ],
  ['two members that refer to one type', { A: keyed({ x: 'ref B', y: 'ref B' }), B: keyed({ z: 'string' }) }, []],
])('a key with %s', (_, types, expected) => {
  const issues = issuesOf(types)
  expect(issues).toHaveLength(expected.length)
  expect(issues).toMatchObject(expected)
})

/**
 * Index 0 is `A`, the type under test, and the others are `T1`, `T2` and so on, so a reference to
 * `T${index + 1}` leads to the next layer.
 */
const named = (length: number, typeOf: (index: number) => ShortType): Types =>
  Object.fromEntries(Array.from({ length }, (_, index) => [index === 0 ? 'A' : `T${index}`, typeOf(index)]))

/** Followed way by way, the first would take a billion steps. */
test.each<[string, Types, number]>([
  [
    '40 layers of keys with two references each to the next',
    named(41, (index) => keyed(index === 40 ? { x: 'ref' } : { x: `ref T${index + 1}`, y: `ref T${index + 1}` })),
    2,
  ],
  [
    '15 types that all refer to each other',
    named(15, () =>
      keyed(Object.fromEntries(Array.from({ length: 14 }, (_, other) => [`x${other}`, `ref T${other + 1}`]))),
    ),
    2000,
  ],
])('the references of a key are followed to their end over %s', (_, types, mostIssues) => {
  // In the layered case, `x` and `y` of `A` are walked separately and each walk meets the unset
  // reference of `T40` once, which gives 2. In the other case, 14 walks each find 105 references
  // back to a type on the way (1 + 2 + ... + 14), which gives 1470, below the limit of 2000.
  const issues = issuesOf(types)
  expect(issues.length).toBeGreaterThan(0)
  expect(issues.length).toBeLessThanOrEqual(mostIssues)
})
