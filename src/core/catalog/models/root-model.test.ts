/*
 * Checks the three outcomes of resolveRootModel for a service whose only model is Namespace: no
 * root name, a name that is found, and a name that is not.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { modelsOf, storedModel } from '#fixtures/catalog-models.ts'
import { resolveRootModel } from './root-model.ts'

test('a root that names no model of the service stays, with a warning', () => {
  const models = modelsOf('limit', { Namespace: storedModel({}) })
  const rootOf = (name: string | null) =>
    resolveRootModel({
      serviceName: KvxServiceName.trusted('limit'),
      entry: { rootModelName: name === null ? null : KvxModelName.trusted(name) },
      models,
    })
  // A null root is a valid entry, so it gives neither a name nor a warning.
  expect(rootOf(null)).toEqual({})
  expect(rootOf('Namespace')).toEqual({ rootModelName: 'Namespace' })
  // The unknown name is still returned beside the diagnostic, so callers cannot take a returned
  // name as proof that the model exists.
  expect(rootOf('Realm')).toEqual({
    rootModelName: 'Realm',
    diagnostic: {
      code: 'catalog.rootModelNotFound',
      severity: 'warning',
      message: 'Root model "Realm" for service "limit" does not exist in models.json.',
      anchor: { kind: 'project' },
      metadata: { location: 'services.json#limit.root' },
    },
  })
})
