/*
 * Builds small projects against the real catalog and checks how their root resources are judged as
 * namespaces. The helpers put short-form packages together and pick out the resource called Root,
 * and most tests then compare the judgement in part. The later tests cover the form of sent
 * values, the warnings, the cached result and names that collide.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { collectNamespaceNameCollisions } from './name-collisions.ts'
import { NamespaceDeployProperties } from './namespace-deployment.ts'

/**
 * Returns the three values that both the judgement and the search for collisions take, so the
 * tests can pass it straight on.
 */
const ofPackage = (core: ShortPackage) => {
  const project = buildProject({ core })
  const pkg = project.getPackage(PackageId.trusted('core'))
  if (pkg === undefined) throw new Error('The project has no package core')
  return { project, catalog, pkg }
}

function judge(core: ShortPackage) {
  const scope = ofPackage(core)
  const root = scope.pkg.masterDataResources.get(masterDataId('Root'))
  if (root === undefined) throw new Error('The package has no root')
  // A failure here means unreadable rows, not a refused namespace, so it throws and the tests see
  // only judgements.
  const judged = NamespaceDeployProperties.forPackageRoot(scope, root)
  if (judged.kind === 'failure') throw new Error(`No rows are read: ${JSON.stringify(judged.error)}`)
  return judged.value
}

/**
 * The given resource is spread last and overrides the default model or bindings, while more can
 * add types, rows and further resources. A Root inside more.masterData would win over the one
 * built here.
 */
const root = (resource: Partial<ShortMasterData> = {}, more: ShortPackage = {}): ShortPackage => ({
  ...more,
  masterData: {
    Root: { model: 'guild/Namespace', bindings: { name: 'static guilds' }, ...resource },
    ...more.masterData,
  },
})

/**
 * The title is the id in capitals, so a test can tell which of the two a binding has read. Without
 * ids the type exists but has no rows.
 */
const clans = (...ids: readonly string[]): ShortPackage => ({
  types: { Clan: { properties: { title: 'string' } } },
  rows: { Clan: Object.fromEntries(ids.map((id) => [id, { title: id.toUpperCase() }])) },
})

/**
 * Mounts the namespace on the rows of Clan, so the number of clans decides the number of entries:
 * none and three are refused, one gives a namespace.
 */
const MOUNTED = { mount: 'Clan', bindings: { name: 'Clan.id', description: 'Clan.title' } }

// Each case gives only the fields that matter, since toMatchObject ignores the others. The
// refusals follow roughly the order in which the code checks: service, model, bindings, number of
// entries and name.
test.each<[string, ShortPackage, object]>([
  [
    'a service that the catalog lacks',
    root({ model: 'gild/Namespace' }),
    { kind: 'serviceNotDeployable', reason: 'noServiceCatalog' },
  ],
  [
    'a service without namespaces',
    root({ model: 'transaction/AcquireAction' }),
    { kind: 'serviceNotDeployable', reason: 'noRootModel' },
  ],
  ['another model of the service', root({ model: 'guild/GuildModel' }), { kind: 'notNamespaceRoot' }],
  [
    'an action for a namespace',
    root({ program: { action: 'KvxInbox:SendMessageByUserId' } }),
    { kind: 'bindingRefused', cause: { kind: 'programPlacement' } },
  ],
  [
    'a value that only a row has',
    root({ bindings: MOUNTED.bindings }, clans('red')),
    { kind: 'namespaceNotBuilt', reason: { kind: 'nonStaticBindings' } },
  ],
  ['no row', root(MOUNTED, clans()), { kind: 'namespaceNotBuilt', reason: { kind: 'zeroEntries' } }],
  [
    'three rows',
    root(MOUNTED, clans('red', 'blue', 'green')),
    { kind: 'namespaceNotBuilt', reason: { kind: 'multipleEntries', count: 3 } },
  ],
  [
    'no name',
    root({ bindings: {} }),
    { kind: 'nameMissing', keyGap: { code: 'keyBindingMissing', parameterName: 'name' } },
  ],
  ['an empty name', root({ bindings: { name: 'static ""' } }), { kind: 'nameMissing' }],
  ['a blank name', root({ bindings: { name: 'static " "' } }), { kind: 'nameMissing' }],
  ['nothing below', root(), { kind: 'namespaceCreated', nameValue: 'guilds', masterData: 'rootHasNoChildren' }],
  [
    'a single row',
    root(MOUNTED, clans('red')),
    {
      kind: 'namespaceCreated',
      nameValue: 'red',
      properties: {
        properties: new Map([
          ['Name', 'red'],
          ['Description', 'RED'],
        ]),
      },
    },
  ],
  [
    'a service without master data',
    root({ model: 'gateway/Namespace' }),
    { kind: 'namespaceCreated', masterData: 'serviceHasNoMasterData' },
  ],
  [
    'resources below',
    root({}, { masterData: { Clans: { model: 'guild/GuildModel', parent: 'Root' } } }),
    { kind: 'namespaceCreated', masterData: 'sent' },
  ],
])('a namespace is judged: %s', (_, core, expected) => {
  expect(judge(core)).toMatchObject(expected)
})

/**
 * Expects a created namespace and throws otherwise. The Map of properties becomes a plain object,
 * so that toEqual can compare it with a literal.
 */
const propertiesWith = (model: string, bindings: Readonly<Record<string, string>>) => {
  const deployment = judge(root({ model, bindings: { name: 'static a', ...bindings } }))
  if (deployment.kind !== 'namespaceCreated') throw new Error(`There is no namespace: ${deployment.kind}`)
  const { properties, warnings } = deployment.properties
  return { properties: Object.fromEntries(properties), warnings }
}

test('times are sent in the form of the backend; a text that is none stays, with a warning', () => {
  // The same field is bound once to a timestamp and once to a text that is none, so only the
  // conversion differs.
  const ofVersion = (lowest: string) => propertiesWith('stateMachine/Namespace', { lowestStateMachineVersion: lowest })
  // The text arrives as a number of milliseconds. The whole result is compared, so neither a
  // further property nor a warning may appear.
  expect(ofVersion('static 2030-01-01T00:00:00Z')).toEqual({
    properties: { Name: 'a', LowestStateMachineVersion: Date.UTC(2030, 0, 1) },
    warnings: [],
  })
  const { properties, warnings } = ofVersion('static soon')
  expect(properties.LowestStateMachineVersion).toBe('soon')
  // Two warnings belong to the one bad value: the second is marked as reusing a cause that was
  // already told.
  expect(warnings).toMatchObject([
    { kind: 'timestampValueUnconverted', fieldName: 'lowestStateMachineVersion', fieldFill: 'sameForEveryRow' },
    { kind: 'bindingSlotIssue', reusesAuthoredCause: true },
  ])
})

// Both field paths are expected inside a single warning. For arrays toMatchObject also compares
// the length, so the empty list demands that there are no warnings at all.
test.each([
  ['money2', [{ kind: 'requiredPropertiesMissing', fieldPaths: ['currencyUsagePriority', 'sharedFreeCurrency'] }]],
  ['adReward', []],
])('of %s what the backend may ask for is told in one line, without objects that need no members', (service, told) => {
  expect(propertiesWith(`${service}/Namespace`, {}).warnings).toMatchObject(told)
})

test('a namespace names other resources as the backend does', () => {
  // The two placeholders of the script reference are bound one by one, and the expected property
  // is a single name with both filled in. Region and owner remain as placeholders.
  const { properties, warnings } = propertiesWith('stamina/Namespace', {
    'overflowTriggerScript.{namespaceName}': 'static scripts',
    'overflowTriggerScript.{scriptName}': 'static overflow',
  })
  expect(properties.OverflowTriggerScript).toBe('zuq:kvx:{region}:{ownerId}:script:scripts:script:overflow')
  expect(warnings).toEqual([])
})

test('a refused namespace names the resources that block it, and stays the same object', () => {
  // The mount path names a type that the package does not define, so expansion has to fail before
  // any row counts.
  const scope = ofPackage(root({ ownMountPath: { kind: 'local', typeId: 'dt_Gone' }, bindings: MOUNTED.bindings }))
  const [resource] = scope.pkg.masterDataResources.toArray()
  if (resource === undefined) throw new Error('The package has no resource')
  const judged = NamespaceDeployProperties.forPackageRoot(scope, resource)
  // The blocker is the root itself, because its own mount path is what cannot be resolved.
  expect(judged).toMatchObject({
    value: {
      reason: {
        kind: 'expansionFailed',
        blockers: [{ packageId: 'core', resourceId: 'md_Root', cause: { kind: 'mountPathUnresolved' } }],
      },
    },
  })
  // Compared by identity: the second call has to come from the cache, refusals included.
  expect(NamespaceDeployProperties.forPackageRoot(scope, resource)).toBe(judged)
})

test('two namespaces of one service cannot share a name', () => {
  const other = (model: string) => ({ model, bindings: { name: 'static guilds' } })
  // Three roots carry the same name, but Chat belongs to another service. Only Root and Twin
  // collide, listed in the order of the package.
  const core = root({}, { masterData: { Twin: other('guild/Namespace'), Chat: other('chat/Namespace') } })
  expect(collectNamespaceNameCollisions(ofPackage(core))).toEqual([
    {
      serviceName: 'guild',
      namespaceName: 'guilds',
      resourceIds: ['md_Root', 'md_Twin'],
      refusal: expect.objectContaining({ code: 'deployTemplate.namespaceNameShared' }),
    },
  ])
})
