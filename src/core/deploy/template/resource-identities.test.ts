import fc from 'fast-check'
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import {
  DeployResourceNameRegistry,
  masterDataSettingsDeployResourceIdentity,
  namespaceChildDeployResourceIdentity,
  namespaceDeployResourceIdentity,
  resourceIdentityOfName,
} from './resource-identities.ts'

const guild = KvxServiceName.trusted('guild')
const script = { service: KvxServiceName.trusted('script'), modelName: KvxModelName.trusted('Script') }

test.each([
  [namespaceDeployResourceIdentity(guild, 'guilds'), 'Guild__Namespace__guilds', 'KVX::Guild::Namespace'],
  [
    masterDataSettingsDeployResourceIdentity(guild, KvxModelName.trusted('CurrentGuildMaster'), 'guilds'),
    'Guild__CurrentGuildMaster__guilds',
    'KVX::Guild::CurrentGuildMaster',
  ],
  [
    namespaceChildDeployResourceIdentity(script, 'my-scripts', 'onLogin'),
    'Script__Script__my_002dscripts__onLogin',
    'KVX::Script::Script',
  ],
])('the backend updates a resource by the name that it had before: %o', (identity, resourceName, resourceType) => {
  expect(identity).toEqual({ resourceName, resourceType })
})

test('two resources never share a name', () => {
  const names = fc.tuple(fc.string({ unit: fc.constantFrom('_', '-', 'a', '0', 'é') }), fc.string())
  const nameOf = ([namespace, name]: readonly [string, string]): string =>
    namespaceChildDeployResourceIdentity(script, namespace, name).resourceName
  fc.assert(
    fc.property(names, names, (a, b) => {
      expect(nameOf(a) === nameOf(b)).toBe(a[0] === b[0] && a[1] === b[1])
      expect(resourceIdentityOfName(nameOf(a))).toEqual({ service: 'script', modelName: 'Script', names: a })
    }),
  )
})

test.each(['Any', 'guilds-namespace', 'Guild__Namespace', 'Guild__my_namespace__a'])(
  'the name %s was given by another tool',
  (name) => expect(resourceIdentityOfName(name)).toBeUndefined(),
)

test('a second resource of a name is refused and leaves the first one', () => {
  const declaredBy = MasterDataResourceId.trusted('r')
  const registry = new DeployResourceNameRegistry()
  const identity = namespaceDeployResourceIdentity(guild, 'guilds')
  expect(registry.register(identity, { properties: new Map([['Name', 'guilds']]), declaredBy }).kind).toBe('success')
  expect(registry.register(identity, { properties: new Map(), declaredBy })).toMatchObject({
    kind: 'failure',
    error: { code: 'deployTemplate.resourceNameTaken' },
  })
  expect(registry.asMap().get(identity.resourceName)?.resource.properties.get('Name')).toBe('guilds')
})
