/*
 * Builds small projects from short descriptions and compares what the checks tell about the
 * package `event`. `base` supplies the types, the label and the transform that `event` overlays or
 * calls. The tests go through `check`, except the last, which calls the dependency check directly
 * because it changes the declared source after the project is built.
 */
import { expect, test } from 'vitest'
import type { BuiltPackage, RowScopePropertyOwner } from '#cli/dsl/records/built-package.ts'
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { checkAgainstProject } from './check-against-project.ts'
import { dependencySpecMismatches } from './dependency-specs.ts'

const eventId = PackageId.trusted('event')

/**
 * `more` replaces the default as a whole and is not merged with it, so a button that passes its
 * target gets no `source`.
 */
const item = (kind: string, className: string, more: object = { source: { kind: 'unset' } }) => ({
  kind,
  id: `ui_${className}_${kind}`,
  name: className,
  componentClassName: className,
  ...more,
})

/**
 * `Quest` has a reference for the row scopes, a list of records for the key check and a label that
 * an overlay can replace.
 */
const base: ShortPackage = {
  types: {
    Chapter: { properties: { title: 'string' } },
    Quest: { properties: { chapter: 'ref Chapter', rewards: { elements: { count: 'int32' }, key: ['count'] } } },
  },
  components: { Quest: [item('label', 'Title')] },
  transforms: { give: { parameters: { count: 'int32' } } },
}

/** What is told of the package "event" beside "base". */
function check(event: ShortPackage, owners: readonly (RowScopePropertyOwner | undefined)[] = []) {
  // `on` stands before the spread, so a test that names its own dependencies would replace it.
  const project = buildProject({ base, event: { on: ['base'], ...event } } satisfies ShortProject)
  // Owners belong to resources by position: `owners[0]` goes to the first key of `masterData`, and
  // resources past the end of the list get undefined.
  const masterDataResources = Object.keys(event.masterData ?? {}).map((name, index) => ({
    dto: { id: `md_${name}` },
    parent: undefined,
    _rowScopePropertyOwner: owners[index],
  }))
  // Typed as the one member that the checks read, so the test needs no complete built package.
  const built: Pick<BuiltPackage, 'masterDataResources'> = { masterDataResources }
  return checkAgainstProject(built, requirePackage(project, eventId).pkg, project, realCatalog)
}

/**
 * `EventQuest` takes over the properties and items of `base.Quest`; `more` adds what a single test
 * needs.
 */
const overlay = (more: object = {}) => ({ overlays: { EventQuest: { of: 'base.Quest', ...more } } })

test('an item that takes the place of one of another package is a warning', () => {
  // The kinds differ, `value` here and `label` in `base`, but the class name `Title` is the same,
  // and that alone decides the replacement.
  const { problems, warnings } = check({ ...overlay(), components: { EventQuest: [item('value', 'Title')] } })
  expect(problems).toEqual([])
  expect(warnings).toEqual([
    expect.stringMatching(
      /^event:EventQuest: UiItem\.value\("Title", \.\.\.\) in .* replaces the label of that class name in base's UI component/,
    ),
  ])
})

test('an action that the backend does not have is a warning with those that it has', () => {
  const targetResource = { sourcePackageId: 'event', resourceKind: 'masterData', resourceId: 'md_Rate' }
  const method = (name: string) => ({
    methodName: name,
    targetActionKey: `KvxExchange:RateModel:${name}`,
    targetResource,
    parameterOverrides: [],
  })
  // The real catalog has `Exchange` but not `Buy`, so of two methods on the same resource only one
  // is told, and the other appears among the offered keys.
  const { warnings } = check({
    types: { Offer: { delegatedActions: [method('Exchange'), method('Buy')] } },
    masterData: { Rate: { model: 'exchange/RateModel', mount: 'Offer' } },
  })
  expect(warnings).toEqual([
    expect.stringMatching(
      /^Offer\.Buy: .* no action "KvxExchange:RateModel:Buy"; there are .*KvxExchange:RateModel:Exchange/,
    ),
  ])
})

test('a button needs an action that its target declares', () => {
  // The resource has to belong to `event`, because buttons on resources of other packages are
  // passed over. `Own` declares no actions, so any key is undeclared there.
  const target = { targetResource: { sourcePackageId: 'event', resourceKind: 'masterData', resourceId: 'md_a' } }
  const button = item('buttonAction', 'Go', { ...target, targetActionKey: 'KvxQuest:Progress:End', arguments: [] })
  const { problems } = check({ types: { Own: {} }, components: { Own: [button] } })
  expect(problems).toEqual([
    expect.stringMatching(/^dt_Own: button "Go" names a delegated action this package does not declare: .*md_a/),
  ])
})

test('the arguments of an overlay are those of the transform in the project', () => {
  // `give` takes `count`, but the invocation passes `number`. This one slip is both an unknown and
  // a missing parameter, and both are told in a single message.
  const invocation = {
    target: { kind: 'selected', transformPackageId: 'base', transformId: 'at_give' },
    arguments: [{ parameterName: 'number', source: { kind: 'static', value: 1 } }],
  }
  const { problems } = check(
    overlay({
      properties: { gift: 'acquireAction' },
      actionPropertyTransforms: [{ targetPropertyId: 'prop_gift', mode: 'replace', invocation }],
    }),
  )
  expect(problems).toEqual([
    `event:EventQuest actionPropertyTransforms: base's ActionTransform "give" has no parameter "number" and needs the ` +
      'required parameter "count". Its parameters: count (int32, required)',
  ])
})

test('keys of records in rows must be properties of the project as it is now', () => {
  // Both wrong keys stand in the second record, which is element 1 because counting starts at
  // zero. `count` passes in the first; `id` is refused although it has no `prop_` prefix to look
  // up.
  const rows = { EventQuest: { wolves: { rewards: [{ count: 1 }, { gone: 2, id: 'x' }] } } }
  expect(check({ ...overlay(), rows }).problems).toEqual([
    'row wolves: element 1 of rewards has key prop_gone, which is not a property of the element type',
    'row wolves: element 1 of rewards has key id, which is not a property of the element type',
  ])
})

// The columns are title, ancestor, owner and expected problems. `chapter` is declared by `Quest`
// and inherited by `EventQuest`, so either may be named as owner, while `Chapter` has no such
// property. In the last case the owner is right, but `md_Other` is not a parent of `Task`.
test.each<[string, string, RowScopePropertyOwner | undefined, readonly string[]]>([
  ['an inherited reference', 'md_Group', { kind: 'local', typeId: 'dt_EventQuest' }, []],
  ['its first declaration', 'md_Group', { kind: 'dependency', packageId: 'base', typeId: 'dt_Quest' }, []],
  ['no owner', 'md_Group', undefined, ['masterDataResource[md_Task]: rowScope property owner is missing']],
  [
    'a type without it',
    'md_Group',
    { kind: 'dependency', packageId: 'base', typeId: 'dt_Chapter' },
    ['masterDataResource[md_Task]: rowScope property owner cannot be established'],
  ],
  [
    'another resource',
    'md_Other',
    { kind: 'local', typeId: 'dt_EventQuest' },
    ['masterDataResource[md_Task]: rowScope ancestor is not on the resource path'],
  ],
])('a row scope by %s', (_, ancestorResourceId, owner, problems) => {
  const rowSelection = {
    kind: 'matched',
    ancestorResourceId,
    direction: 'childRefToAncestor',
    propertyId: 'prop_chapter',
  }
  // `Task` has to stay first, because `check` hands the only owner to the first key. The other two
  // have no row selection and need none.
  const masterData = {
    Task: { model: 'mission/MissionTaskModel', parent: 'Group', mount: 'EventQuest', rowSelection },
    Group: { model: 'mission/MissionGroupModel' },
    Other: { model: 'mission/MissionGroupModel' },
  }
  expect(check({ ...overlay(), masterData }, [owner]).problems).toEqual(problems)
})

test('a dependency is declared with the source from which the project has it', () => {
  const project = buildProject({ shop: { from: 'npm' }, base, event: { on: ['base'] } })
  const event = Result.unwrap(editablePackageFromPackage(requirePackage(project, eventId).pkg))
  // Adds `shop` to the editable form of `event` with the given source; the project itself stays as
  // built, with `shop` from npm.
  const declaring = (source: PackageSource) =>
    Result.unwrap(
      EditablePackage.upsertDependency(event, PackageDependency.unranged(PackageId.trusted('shop'), source)),
    )
  expect(dependencySpecMismatches(declaring({ kind: 'npm', packageName: 'shop' }), project)).toEqual([])
  // A project source is written as "*", and the message offers the spec that would match the
  // installation.
  expect(dependencySpecMismatches(declaring(PackageSource.project()), project)).toEqual([
    'shop: the spec "*" names a package of the project folder, but the project installed shop from the registry package ' +
      'shop. Declare it with the spec "npm:shop@*"',
  ])
})
