/*
 * Checks that the interner turns equal input chains into one object and shares their common ends.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { type CompilationInput, CompilationInputInterner } from './enrichment-cache.ts'

const { structure } = buildProject({ a: {}, b: {} })
const inputOf = (packageId: string): CompilationInput => ({
  key: 'dependency',
  pkg: structure.require(PackageId.trusted(packageId)),
  contribution: new Map(),
})

test('equal chains of inputs are one object, and chains with the same end share it', () => {
  const interner = new CompilationInputInterner()
  // `first` and `other` look alike but hold separate `contribution` maps, whose identity tells
  // them apart.
  const [first, other, last] = [inputOf('a'), inputOf('a'), inputOf('b')]
  const chain = interner.intern([first, last])
  // Copies of the inputs still carry the same package and map, so the chain is found again.
  expect(interner.intern([{ ...first }, { ...last }])).toBe(chain)
  const otherChain = interner.intern([other, last])
  expect(otherChain).not.toBe(chain)
  const tailOf = (inputs: object): unknown => Reflect.get(inputs, 'tail')
  expect(tailOf(chain)).toBe(interner.intern([last]))
  expect(tailOf(otherChain)).toBe(tailOf(chain))
})
