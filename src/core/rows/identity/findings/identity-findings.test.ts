/*
 * Checks the identity findings on small projects built in memory: the code, metadata, message and
 * repair step that a fault gets, and how findings combine into a blocker. The table compares the
 * first finding with a partial object, so its cases rely on shared ids being listed ahead of
 * faults of single rows. The later tests cover the refusal to compute ids anew, ids shared across
 * packages, drafts, the packages that a blocker names, and who reads the ids.
 */
import { expect, test } from 'vitest'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { ProjectDiagnostics } from './identity-diagnostics.ts'
import { buildIdentitySendBlocker, packageInstanceIdentityDiagnostics } from './identity-findings.ts'

/**
 * Rows written out in full name the type by its id `dt_Item`, where the short form says `Item`.
 */
const ITEM_TYPE = { packageId: 'game', domainTypeId: 'dt_Item' }

/** Rows whose ids the short form would not repeat. */
const rowsOf = (id: string, ...rowKeys: readonly string[]) =>
  rowKeys.map((rowKey) => ({ type: ITEM_TYPE, id, rowKey: `row_${rowKey}`, values: {} }))

/**
 * The id of a row comes from its one key part, so a row with the code `blade` should have the id
 * `blade`.
 */
const KEYED = { key: ['code'], properties: { code: 'string' } }

/**
 * The others are spread last, so an entry named `game` among them would replace the first
 * argument.
 */
const withItems = (game: ShortPackage, others: ShortProject = {}) => buildProject({ game, ...others })

/**
 * The package defaults to `game`; cases whose faulty rows are in another package have to name it.
 */
const findingsOf = (project: Project, packageId = 'game') =>
  packageInstanceIdentityDiagnostics(requirePackage(project, PackageId.trusted(packageId)).pkg, project)

/**
 * Makes `game` a dependency. Without it, rows of `game` types are in a package that does not reach
 * the type, as in the second case of the table.
 */
const ON_GAME = { on: ['game'] }

// Each case has a title, a project, the expected part of the first finding and, if it is not
// `game`, the package to analyze.
test.each<[string, Project, object, string?]>([
  [
    'an id that three rows have',
    withItems({ types: { Item: {} }, authoredInstances: rowsOf('sword', 'a', 'b', 'c') }),
    {
      code: 'instanceIdentity.duplicateId',
      severity: 'error',
      metadata: { count: '3' },
      message:
        'Duplicate instance id "sword" of type "Item" in package "game" (3 rows). Each id must be unique before deploying.',
      instance: { displayId: 'sword', rowKeys: ['row_a', 'row_b', 'row_c'] },
      repair: { step: { kind: 'duplicateInstanceId' }, inMasterDataEditor: true },
    },
  ],
  [
    'a shared id of a type that the package no longer depends on',
    withItems({ types: { Item: {} } }, { event: { authoredInstances: rowsOf('sword', 'a', 'b') } }),
    {
      repair: { step: { kind: 'duplicateInstanceIdTypeOwnerMissing' }, inRowPackage: true, inMasterDataEditor: false },
    },
    'event',
  ],
  [
    'a key without a value',
    withItems({ types: { Item: KEYED }, rows: { Item: { sword: {} } } }),
    {
      metadata: { reason: 'empty', propertyId: 'prop_code' },
      message: expect.stringContaining(
        'has invalid composite-key values (Composite key part "code" of "Item" is empty',
      ),
    },
  ],
  [
    'an id that its key has left, in the package that defines the type',
    withItems({ types: { Item: KEYED }, rows: { Item: { sword: { code: 'blade' } } } }),
    { metadata: { expectedId: 'blade' }, repair: { step: { kind: 'compositeKeyIdDriftDefining' } } },
  ],
  [
    'an id that its key has left, in another package',
    withItems(
      { types: { Item: KEYED } },
      { event: { ...ON_GAME, rows: { 'game.Item': { sword: { code: 'blade' } } } } },
    ),
    { repair: { step: { kind: 'compositeKeyIdDriftDependency' } } },
    'event',
  ],
  [
    'an id that its key has left while other rows would get one id',
    withItems({ types: { Item: KEYED }, rows: { Item: { a: { code: 'x' }, b: { code: 'x' }, c: {} } } }),
    {
      instance: { displayId: 'x', rowKeys: ['row_a', 'row_b'] },
      repair: { step: { kind: 'duplicateInstanceIdCompositeKey' } },
    },
  ],
  [
    'the one row of a single entry under another id',
    withItems({ types: { Item: { singleEntry: true } }, rows: { Item: { sword: {} } } }),
    { code: 'instanceIdentity.singleEntryIdDrift', repair: { step: { kind: 'singleEntryIdDrift' } } },
  ],
])('%s is a finding', (_, project, finding, packageId) => {
  // In the case with the rows a, b and c, drift and an empty key are found too, but the shared id
  // comes first. Its `displayId` is `x`, which the keys give, and not the stored `a` or `b`.
  expect(findingsOf(project, packageId)[0]).toMatchObject(finding)
})

// The rows a and b both have the code `x`, so new ids would collide, and c has no code to make an
// id from. Either one is enough for a refusal.
test('ids are not computed anew when two rows would get one, or a key has no value', () => {
  const project = withItems({ types: { Item: KEYED }, rows: { Item: { a: { code: 'x' }, b: { code: 'x' }, c: {} } } })
  // The finding has to be searched for, since the shared id `x` is listed ahead of the drift.
  const drift = findingsOf(project).find(({ code }) => code === 'instanceIdentity.compositeKeyIdDrift')
  // Compared in full, so that the refusal must list its rows by their present ids and not by row
  // keys.
  expect(drift?.repair.step).toEqual({
    kind: 'compositeKeyIdDriftDefiningRefused',
    keyUnresolvable: false,
    uncomposedRows: ['c'],
    collisions: [{ id: 'x', rows: ['a', 'b'] }],
  })
})

// The key gives `blade` both for `sword` in `game` and for `knife` in `event`, so mending the one
// row would not make the id unique.
test('a drifted row names the packages that would send a row under its id', () => {
  const project = withItems(
    { types: { Item: KEYED }, rows: { Item: { sword: { code: 'blade' } } } },
    { event: { ...ON_GAME, rows: { 'game.Item': { knife: { code: 'blade' } } } } },
  )
  const step = findingsOf(project)[0]?.repair.step
  expect(step).toMatchObject({
    kind: 'compositeKeyIdDriftSharedAcrossPackages',
    row: 'sword',
    id: 'blade',
    sharedWith: [{ rowPackage: { packageId: 'event', packageName: 'event' }, rows: ['knife'] }],
  })
  // The step that would apply without the sharing is kept inside the shared one.
  expect(step).toHaveProperty('then.kind', 'compositeKeyIdDriftDefining')
})

// The draft has the id `blade` with the code `sword`, which is one drift. The project's own
// package is counted again after it, which fails if the result for the draft is given for the
// saved package.
test('a draft of a package has findings of its own', () => {
  const itemsOf = (id: string) => withItems({ types: { Item: KEYED }, rows: { Item: { [id]: { code: 'sword' } } } })
  const [project, drafted] = [itemsOf('sword'), itemsOf('blade')]
  const game = PackageId.trusted('game')
  const findingCounts = [project, drafted, project].map(
    (holder) => ProjectDiagnostics.analyzePackageIdentity(requirePackage(holder, game).pkg, project).length,
  )
  expect(findingCounts).toEqual([0, 1, 0])
})

test('the packages that hold the rows of findings are told once', () => {
  const rows = { a: { code: 'x' }, b: { code: 'y' } }
  const project = withItems(
    { types: { Item: KEYED }, rows: { Item: rows } },
    { event: { ...ON_GAME, rows: { 'game.Item': { c: { code: 'z' } } } } },
  )
  const { diagnostics } = ProjectDiagnostics.analyzeInstanceIdentity(project)
  // Three drifted rows, two in `game` and one in `event`, must give two packages. `toMatchObject`
  // also compares the length of arrays, so a repeated package would fail.
  expect(buildIdentitySendBlocker(project, diagnostics)).toMatchObject({
    canRepairRows: true,
    rowPackages: [{ packageId: 'game' }, { packageId: 'event' }],
  })
})

test('a finding says who needs the ids', () => {
  // Master data mounts `Shop` and `Good` directly. `Item` is reached just through the key of
  // `Shop`.
  const masterData = {
    Shops: { model: 'shop/ItemModel', mount: 'Shop' },
    Goods: { model: 'shop/ItemModel', mount: 'Good' },
  }
  // `Icon` is read by the generator because of its `assetDelivery` property; nothing reads `Note`.
  const types = {
    Good: KEYED,
    Item: KEYED,
    Shop: { key: ['item'], properties: { item: 'ref Item' } },
    Icon: { ...KEYED, properties: { code: 'string', image: { type: 'string', bindingHint: 'assetDelivery' } } },
    Note: KEYED,
  }
  // The id `a` differs from the code `b`, so each type that gets this row has one drift.
  const row = { a: { code: 'b' } }
  const project = withItems({ types, masterData, rows: { Good: row, Item: { ...row, c: {} }, Icon: row, Note: row } })
  const { editableDiagnostics } = ProjectDiagnostics.analyzeInstanceIdentity(project)
  expect(editableDiagnostics.map(({ instance, readBy }) => `${instance.type.domainTypeId} ${readBy}`)).toEqual([
    'dt_Good deploy',
    // The key that refers to the row takes the id that it should have, but needs one.
    'dt_Item none',
    'dt_Item deploy',
    'dt_Icon generation',
    'dt_Note none',
  ])
})
