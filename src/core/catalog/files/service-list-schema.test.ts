/*
 * Checks that the service list keeps the order of its file and splits each root into a model name,
 * or refuses it.
 */
import { expect, test } from 'vitest'
import { shippedCatalogJson } from '#fixtures/shipped-catalog-files.ts'
import { serviceListSchema } from './service-list-schema.ts'

test('lists the services in the order of the file, with the model that their root names', () => {
  const services = serviceListSchema.parse(shippedCatalogJson('services.json'))
  const names: string[] = [...services.keys()]
  expect(names.slice(0, 3)).toEqual(['account', 'adReward', 'auth'])
  expect(names.indexOf('stateMachine')).toBe(names.indexOf('stamina') + 1)
  const entries = new Map<string, unknown>(services)
  expect(entries.get('guild')).toEqual({ name: 'KVX-Guild', rootModelName: 'Namespace', selectorVisibility: true })
  expect(entries.get('transaction')).toEqual({ name: 'Transaction', rootModelName: null, selectorVisibility: false })
})

// In turn: no prefix, the prefix of another service, a prefix without a name, and the right prefix
// before a text that is no model name.
test.each(['Namespace', 'guild:Namespace', 'stamina:', 'stamina:namespace'])('refuses the root "%s"', (root) => {
  const read = serviceListSchema.safeParse({ stamina: { name: 'KVX-Stamina', root, selectorVisibility: true } })
  // The path names the stored field root, not rootModelName, which exists only in the result.
  expect(read.error?.issues).toMatchObject([{ path: ['stamina', 'root'] }])
})
