/*
 * Checks that catalog type strings are split into array depth and terminal, that malformed ones
 * are refused, and that equal texts share one object.
 */
import { expect, test } from 'vitest'
import { CatalogTypeParser, parseModelTerminal } from './catalog-type.ts'

test.each([
  ['int32', 0, { kind: 'primitive', primitiveType: 'int32' }],
  ['[]key::NodeModel', 1, { kind: 'keyRef', targetModel: 'NodeModel' }],
  ['zuq::season_rating::Namespace', 0, { kind: 'zuqRef', service: 'seasonRating', model: 'Namespace' }],
  ['zuq::key::GitHubApiKey', 0, { kind: 'zuqRef', service: 'key', model: 'GitHubApiKey' }],
  ['[][]transaction::AcquireAction', 2, { kind: 'model', service: 'transaction', model: 'AcquireAction' }],
])('reads %s', (typeString, depth, terminal) => {
  expect(CatalogTypeParser.parse(typeString)).toEqual({ typeString, depth, terminal })
})

// Array markers count only at the front, so "string[]" is refused; "zuq::a::B::C" has one segment
// too many after its prefix.
test.each(['', '[]', 'int', 'string[]', 'key::', 'key::a::B', 'zuq::Model', 'zuq::a::B::C', '::QuestModel', 'a::B::C'])(
  'refuses "%s"',
  (typeString) => {
    expect(CatalogTypeParser.parse(typeString)).toBeUndefined()
  },
)

test('a key type is never the model of a service named "key"', () => {
  expect(parseModelTerminal('key::NodeModel')).toBeNull()
})

test('a list type gives the type of its element', () => {
  const list = CatalogTypeParser.parse('[]key::NodeModel')
  const element = list && CatalogTypeParser.atDepth(list, 0)
  // Both ways look up and store types in one map keyed by the text, so stripping the array level
  // yields the very object that parsing gives.
  expect(element).toBe(CatalogTypeParser.parse('key::NodeModel'))
  expect(element && CatalogTypeParser.scalarOrRefPrimitive(element)).toBe('string')
  expect(element && CatalogTypeParser.scalarPrimitive(element)).toBeUndefined()
  expect(list && CatalogTypeParser.scalarOrRefPrimitive(list)).toBeUndefined()
})
