/*
 * Runs the access iterator over a user data resource in a small two-package project and pins which
 * properties it writes. askedResource builds the project and hands back the resource with its
 * package, and writesOf turns the writes into short texts, so that an expectation fixes verdicts
 * as well as order. The stored bindings come from small builders that take the target type as an
 * argument. The last two tests go past the iterator: one asks what a mount on another package's
 * type would write, the other asks for the reason why a key cannot go into a property.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ResourceBindingWrite, ResourceBindingWriteChecks } from '#core/rows/binding-access/access-records.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { mountPathOf, type Stored } from '#fixtures/short-form/references.ts'
import type { ShortUserData } from '#fixtures/short-form/resources.ts'
import { keyProjectionSourceIssue } from './key-projections.ts'
import { unwrittenThroughDependencyMount } from './user-data-writes.ts'

/**
 * Says yes to array memberships, so that a refused one below owes its verdict to the mount path
 * and not to this check.
 */
const CHECKS: ResourceBindingWriteChecks = { arrayMembership: () => 'written' }

/**
 * Shared by core.Base and game.Item, so that a case can swap the target type while the property
 * ids stay the same. Only code has no bindingHint.
 */
const properties = {
  code: 'string',
  counted: { type: 'int64', bindingHint: 'userData' },
  name: { type: 'string', bindingHint: 'userData' },
  owned: { type: 'bool', bindingHint: 'userData' },
  partner: { type: 'ref Partner', bindingHint: 'userData' },
  scores: { type: 'inline Score[]', bindingHint: 'userData' },
} as const

/**
 * The ids follow from the short names: the key Asked becomes ud_Asked, and a property name becomes
 * prop_name. The type game.Item is the usual mount, core.Base the one from the package that game
 * depends on.
 */
function askedResource(asked: Omit<ShortUserData, 'model'>) {
  const project = buildProject({
    core: { types: { Base: { properties } } },
    game: {
      on: ['core'],
      types: {
        Item: { properties },
        Partner: {},
        Score: { properties: { value: 'int64' } },
      },
      userData: { Asked: { model: 'mission/Counter', ...asked } },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Asked'))
  if (resource === undefined) throw new Error('The package lacks the resource')
  return { bound, resource }
}

/**
 * The kind of location is appended unless it is a mount. A write into the row reads 'decoder
 * prop_scores written', one into a list element 'decoder prop_value written listElement'.
 */
const nameOfWrite = ({ writer, propertyId, verdict, location }: ResourceBindingWrite) =>
  [writer.kind, propertyId, verdict, ...(location.kind === 'mount' ? [] : [location.kind])].join(' ')

/**
 * Reads are dropped here. A binding to Item.code yields a read and then a write, and just
 * 'fieldAssignment prop_code refused' is left.
 */
const writesOf = (asked: Omit<ShortUserData, 'model'>): readonly string[] =>
  Array.from(iterateResourceBindingAccess({ ...askedResource(asked), catalog, checks: CHECKS })).flatMap((access) =>
    access.kind === 'write' ? [nameOfWrite(access)] : [],
  )

/**
 * The target may be a name that no type has, such as Lost, to get a mount path that leads nowhere.
 */
const keyProjection = (parameterName: string, property: string, target = 'Item'): Stored => ({
  kind: 'keyProjection',
  parameterName,
  targetMountPath: mountPathOf(target),
  targetPropertyId: `prop_${property}`,
})

/**
 * One name serves both sides of a mapping: 'value' becomes the field value and the property
 * prop_value. Score declares no 'lost', which gives the refused element property.
 */
const decodeScores = (target: string, fields: readonly string[]): Stored => ({
  kind: 'modelArrayDecode',
  targetMountPath: mountPathOf(target),
  targetPropertyId: 'prop_scores',
  fieldMappings: fields.map((fieldName) => ({ fieldName, targetPropertyId: `prop_${fieldName}` })),
})

const pickCount = (target: string, fieldName: string, targetPropertyId: string): Stored => ({
  kind: 'elementProjection',
  targetMountPath: mountPathOf(target),
  entries: [
    { selectors: [{ fieldName: 'scopeType', value: 'resetTiming' }], projections: [{ fieldName, targetPropertyId }] },
  ],
})

/**
 * The mapping points at the id of the target type. With Partner as target, the row of Item holds
 * that id in its reference, so the write lands in prop_partner; with Item as target it would be
 * the row's own id, which is refused.
 */
const partnerOf = (target: string): Stored => ({
  kind: 'zuqRef',
  zuqFormat: 'zuq:kvx:{region}:{ownerId}:mission:{namespaceName}:user:{userId}:counter:{counterName}',
  keyMappings: [{ extractedKeyName: 'counterName', targetMountPath: mountPathOf(target), targetKeyPropertyId: 'id' }],
})

// Expected texts stand in the order in which the iterator yields: the flag, the field bindings,
// the projections, and the properties of list elements at the end. Two projections of one
// parameter refuse both, not just the second. In the last case the check answers 'written' for
// either binding, yet the one into Lost is refused because its mount path resolves to no type.
test.each<[string, Omit<ShortUserData, 'model'>, readonly string[]]>([
  ['the flag that the data is there', { existencePropertyId: 'prop_owned' }, ['existence prop_owned written']],
  ['no flag that is a text', { existencePropertyId: 'prop_name' }, ['existence prop_name refused']],
  ['no key that finds the record', { bindings: { name: 'Item.code' } }, ['fieldAssignment prop_code refused']],
  [
    'a key that is projected once, but not the player',
    { projectionBindings: [keyProjection('name', 'name'), keyProjection('userId', 'code')] },
    ['projection prop_name written', 'projection prop_code refused'],
  ],
  [
    'no key that is projected twice',
    { projectionBindings: [keyProjection('name', 'name'), keyProjection('name', 'code')] },
    ['projection prop_name refused', 'projection prop_code refused'],
  ],
  [
    'the row that a resource name means, as a reference',
    { bindings: { counterId: partnerOf('Partner') } },
    ['zuqRef prop_partner written'],
  ],
  ['no row itself', { bindings: { counterId: partnerOf('Item') } }, ['zuqRef id refused']],
  [
    'a list, then what its elements declare',
    { bindings: { values: decodeScores('Item', ['value', 'lost']) } },
    ['decoder prop_scores written', 'decoder prop_value written listElement', 'decoder prop_lost refused listElement'],
  ],
  ['no list of other rows', { bindings: { values: decodeScores('core.Base', []) } }, ['decoder prop_scores refused']],
  [
    'a field of one element',
    { bindings: { values: pickCount('Item', 'value', 'prop_counted') } },
    ['decoder prop_counted written'],
  ],
  [
    'no field of another type',
    { bindings: { values: pickCount('Item', 'value', 'prop_name') } },
    ['decoder prop_name refused'],
  ],
  [
    'no element of a field that lists none',
    { bindings: { userId: pickCount('Item', 'value', 'prop_counted') } },
    ['decoder prop_counted refused'],
  ],
  [
    'into the rows that the caller judged',
    {
      projectionBindings: [
        { ...keyProjection('values', 'owned'), kind: 'arrayMembership', targetKeyPropertyId: 'prop_code' },
        { ...keyProjection('values', 'owned', 'Lost'), kind: 'arrayMembership', targetKeyPropertyId: 'prop_code' },
      ],
    },
    ['projection prop_owned written', 'projection prop_owned refused'],
  ],
])('user data writes %s', (_, asked, expected) => {
  // The default mount stands in front of the spread, so a case could replace it with its own.
  expect(writesOf({ mount: 'Item', ...asked })).toEqual(expected)
})

/**
 * Has a flag, an element projection, a resource name and two keys. The target moves the
 * projections and the decoder, while counterId keeps pointing at Partner.
 */
const everything = (target: string): Omit<ShortUserData, 'model'> => ({
  existencePropertyId: 'prop_owned',
  bindings: { values: pickCount(target, 'value', 'prop_counted'), counterId: partnerOf('Partner') },
  projectionBindings: [keyProjection('name', 'name', target), keyProjection('userId', 'code', target)],
})

test('data without a mount writes nothing', () => {
  // The later bindings object replaces the one from everything as a whole, so counterId is gone
  // and no zuqRef write is expected. The list is refused, but prop_value does not appear, because
  // without a mounted type there is no element type to find it in.
  expect(writesOf({ ...everything('Item'), bindings: { values: decodeScores('Item', ['value']) } })).toEqual([
    'existence prop_owned refused noMount',
    'decoder prop_scores refused noMount',
    'projection prop_name refused noMount',
    'projection prop_code refused noMount',
  ])
})

test('data on a type of another package is told what it would write there', () => {
  const asked = askedResource({ ...everything('core.Base'), mount: 'core.Base' })
  const writes = Array.from(iterateResourceBindingAccess({ ...asked, catalog, checks: CHECKS }))
  // First the plain run: on a type of another package nothing may count as written.
  expect(writes).not.toContainEqual(expect.objectContaining({ verdict: 'written' }))
  // Judged as if the type were the package's own, the flag, values and name would be written. The
  // names counterId and userId are missing because their writes stay refused even then.
  expect(unwrittenThroughDependencyMount({ ...asked, catalog })).toEqual({
    existence: true,
    parameterNames: ['values', 'name'],
  })
})

// The columns after the title are the mount of the resource, the property and type that the
// projection targets, the type whose rows are filled, and the expected issue. An expected
// undefined means that the key can go there.
test.each([
  ['rows that are not known', 'Item', 'name', 'Item', undefined, 'targetUnresolvable'],
  ['other rows than those that are filled', 'Item', 'name', 'Item', 'Partner', 'differentRoot'],
  ['a mount that is gone', 'Lost', 'name', 'Item', 'Item', 'mountPathUnresolvable'],
  ['another type', 'Item', 'name', 'core.Base', 'Item', 'projectionMountMismatch'],
  ['a property that is gone', 'Item', 'lost', 'Item', 'Item', 'propertyMissing'],
  ['its own row', 'Item', 'name', 'Item', 'Item', undefined],
])('a key is projected into %s', (_, mount, property, target, filled, expected) => {
  const { bound, resource } = askedResource({ mount, projectionBindings: [keyProjection('name', property, target)] })
  const [binding] = resource.projectionBindings.ofKind('keyProjection')
  // With filled undefined no type matches, so filledRows stays undefined as well and stands for
  // rows that are not known.
  const type = bound.pkg.domainTypes.toArray().find(({ name }) => name === filled)
  const filledRows = type && { kind: 'ordinary' as const, type: { packageId: bound.pkg.id, domainTypeId: type.id } }
  expect(binding && keyProjectionSourceIssue(binding, resource, bound, filledRows)).toBe(expected)
})
