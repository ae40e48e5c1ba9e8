/*
 * Checks the names under which packages and their rows are stored. File names may lose
 * information, whereas the folder of a row's owner must lead back to exactly one package id. The
 * tests therefore cover length limits for the first, and round trips and refused spellings for the
 * second.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  instanceOwnerDirectoryName,
  instanceTypePath,
  packageDirectoryNameOf,
  parseInstanceTypePath,
  toSafeFileName,
} from './persistence-naming.ts'

const id = PackageId.trusted

test('names keep the letters of every script and a hyphen for each symbol', () => {
  expect(toSafeFileName('Spring.Event+2')).toBe('spring-event-2')
  expect(toSafeFileName('a..b')).toBe('a--b')
  expect(toSafeFileName('剣_01')).toBe('剣_01')
  // The two differ only in a combining vowel sign, which must not be replaced by a hyphen.
  expect(toSafeFileName('कि')).not.toBe(toSafeFileName('का'))
})

test('the folder of a package must be nameable and leave room for all names made from its id', () => {
  expect(packageDirectoryNameOf(id('Spring.Event'))).toEqual(Result.success('spring-event'))
  expect(packageDirectoryNameOf(id('@+.-'))).toEqual(Result.failure({ kind: 'noFileNameCharacters' }))
  // With `.yaml` added, 235 letters make exactly the 240 bytes allowed; 236 make 241.
  expect(packageDirectoryNameOf(id('a'.repeat(235)))).toEqual(Result.success('a'.repeat(235)))
  const long = 'a'.repeat(236)
  expect(packageDirectoryNameOf(id(long))).toEqual(Result.failure({ kind: 'nameTooLong', name: `${long}.yaml` }))
})

test.each(['base', 'Spring.Event', 'event.', '@acme+items'])(
  'rows of the package %s find their owner again',
  (name) => {
    const type = { packageId: id(name), domainTypeId: DomainTypeId.trusted('dt_Item') }
    expect(parseInstanceTypePath(...instanceTypePath(type))).toEqual(Result.success(type))
  },
)

test('a folder never ends in a dot, which Windows would drop', () => {
  expect(instanceOwnerDirectoryName(id('event.'))).toBe('p-event~2e~')
})

// `p-b~61~se` decodes to `base`, whose own folder is `p-base`, so the second spelling is refused.
// Escapes are lower-case hex, which rules out `~2E~`.
test.each([
  ['base', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-a~2f~b', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-event~2E~', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-b~61~se', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-~ffffffffffff~', 'dt_Item', 'invalidOwnerDirectory'],
  ['p-base', 'a b', 'invalidTypeDirectory'],
])('%s/%s holds rows of no type', (owner, type, refusal) => {
  expect(parseInstanceTypePath(owner, type)).toEqual(Result.failure(refusal))
})
