import { expect, test } from 'vitest'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { findingKey } from './finding-key.ts'

const type = (domainTypeId: string): ProblemSubject => ({
  kind: 'domainType',
  packageId: PackageId.trusted('game'),
  domainTypeId: DomainTypeId.trusted(domainTypeId),
})

const definers = (...ids: readonly string[]) => ({
  kind: 'overlayOnSuppressedRow',
  target: {
    kind: 'ambiguous',
    typeId: 'dt_Item',
    definerPackages: ids.map((packageId) => ({ packageId, packageName: `The ${packageId}` })),
  },
})

test.each<[string, object, object, isSame: boolean]>([
  ['several definers in another order', definers('b', 'a', 'a'), definers('a', 'b'), true],
  ['other definers', definers('a', 'b'), definers('a', 'c'), false],
  [
    'a package with another name and right',
    { by: { packageId: 'a', packageName: 'A', editable: true } },
    { by: { packageId: 'a', packageName: 'B', editable: false } },
    true,
  ],
  [
    'another package',
    { by: { packageId: 'a', packageName: 'A' } },
    { by: { packageId: 'b', packageName: 'A' } },
    false,
  ],
  [
    'a type with another name',
    { type: { kind: 'resolved', name: 'A' } },
    { type: { kind: 'resolved', name: 'B' } },
    true,
  ],
  ['more rows', { kind: 'duplicateId', count: 2 }, { kind: 'duplicateId', count: 3 }, true],
  ['fields of the backend, which have no ids', { propertyName: 'rewards' }, { propertyName: 'price' }, false],
  ['members that are no plain data', { of: 1, rows: new Map([['a', 1]]) }, { of: 1, rows: new Map([['b', 2]]) }, true],
])('%s', (_, first, second, isSame) => {
  expect(findingKey(type('dt_Quest'), first) === findingKey(type('dt_Quest'), second)).toBe(isSame)
})

test('the same change of two rows of different types has two keys', () => {
  const change = { kind: 'cell', instanceId: 'first', cause: { kind: 'notAList' } }
  expect(findingKey(type('dt_Quest'), change)).not.toBe(findingKey(type('dt_Item'), change))
})
