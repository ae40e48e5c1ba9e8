/*
 * Clears the only value inside a nested object and checks that the object stays as an empty static
 * value.
 */
import { expect, test } from 'vitest'
import { getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { withModelBindings } from './model-bindings.ts'
import { clearPlace } from './put-binding.ts'

test('an object that loses its last value stays, and none is added that was never there', () => {
  const bindings = { name: 'static friends', 'receiveRequestNotification.gatewayNamespaceId': 'static gate' }
  const [pkg] = buildProject({ game: { masterData: { Friends: { model: 'friend/Namespace', bindings } } } })
  const resource = pkg?.masterDataResources.toArray()[0] ?? expect.unreachable()
  const fields = Result.unwrap(getModelFormSchema({ catalog: realCatalog, ...resource.location }))
  const emptied = withModelBindings(resource, fields, (present) =>
    clearPlace(present, BindingParameterPath.trusted('receiveRequestNotification.gatewayNamespaceId')),
  )
  // The whole list is compared, not just the emptied object: an empty start for another object of
  // the model, one that held nothing before, would show up here as an extra entry.
  expect(emptied.declaredBindings.toArray()).toEqual([
    { kind: 'static', parameterName: 'name', value: 'friends' },
    { kind: 'static', parameterName: 'receiveRequestNotification', value: {} },
  ])
})
