/*
 * Runs the commands that add resources on small projects with the real catalog, and checks both
 * the bindings that each resource ends up with and the rows that would be sent. `created` puts the
 * edit back into a project, so that a test can run a further command on it or compare what
 * `sentRows` gives before and after. Most tests use the parent `Buff`, whose field `targetModel`
 * takes one object, which in turn has the list `conditionZuqs`.
 */
import { expect, test } from 'vitest'
import { masterDataRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import { addSecondAction } from '#core/editing/resources/second-action.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortBindings, ShortMasterData } from '#fixtures/short-form/resources.ts'
import { storedMasterData } from '#fixtures/short-form/resources.ts'
import { createMasterDataResource, type NewMasterDataResource } from './create-resource.ts'

const packageId = PackageId.trusted('game')
const idOf = (name: string) => MasterDataResourceId.trusted(`md_${name}`)

/**
 * `Task` has the single row `win`, so a binding to `Task.goal` is sent as 3. `Other` has no rows
 * and serves as a mount that differs from the parent's.
 */
const projectOf = (masterData: Readonly<Record<string, ShortMasterData>>): Project =>
  buildProject({
    game: {
      types: { Task: { properties: { goal: 'int64', price: 'int64' } }, Other: {} },
      rows: { Task: { win: { goal: 3, price: 5 } } },
      masterData,
    },
  })

const resourceOf = (name: string, resource: ShortMasterData): MasterDataResource =>
  Result.unwrap(MasterDataResource.restore(storedMasterData(name, resource, 'game')))

/** What the backend gets for the rows of the resources. */
function sentRows(project: Project, root: string): readonly object[] {
  // A refused build throws with its error, so that it cannot pass for a project that sends no
  // rows.
  const { pkg } = requirePackage(project, packageId)
  const built = Result.unwrap(masterDataRootBuild({ project, catalog, pkg, rootResourceId: idOf(root) }))
  if (built.kind === 'refused') throw new Error(JSON.stringify(built.error))
  return built.trace.rows.map(({ json }) => json)
}

const buffs = (bindings: ShortBindings): Readonly<Record<string, ShortMasterData>> => ({
  Buffs: { model: 'buff/Namespace', bindings: { name: 'static buffs' } },
  Buff: {
    model: 'buff/BuffEntryModel',
    parent: 'Buffs',
    mount: 'Task',
    bindings: {
      name: 'Task.id',
      expression: 'static mul',
      targetType: 'static model',
      priority: 'static 1',
      ...bindings,
    },
  },
})

/**
 * The short form of the parent names the resource, its field and the index. Without a mount the
 * child reads the rows of `Buff`.
 */
const target = (bindings: ShortBindings = {}, mount?: string): NewMasterDataResource => ({
  resource: resourceOf('Target', { model: 'buff/BuffTargetModel', parent: 'Buff.targetModel.0', bindings, mount }),
})

/**
 * Gives either `refusal` or the other fields, which is why the tests read them with `?.`. An
 * outcome that succeeds without an edit also counts as a refusal.
 */
function created(project: Project, added: NewMasterDataResource) {
  const { pkg } = requirePackage(project, packageId)
  const outcome = createMasterDataResource(added)({ project, pkg, catalog })
  if (outcome.kind === 'failure' || !('edit' in outcome.value)) return { refusal: outcome }
  const { edit, result } = outcome.value
  // A static binding shows as its value and any other as its kind. A resource that the edit does
  // not have gives an empty object.
  const boundIn = (name: string) =>
    Object.fromEntries(
      (edit.masterDataResources.get(idOf(name))?.declaredBindings.toArray() ?? []).map((binding) => [
        binding.parameterName,
        binding.kind === 'static' ? binding.value : binding.kind,
      ]),
    )
  return { result, boundIn, edited: Result.unwrap(updateProjectPackage(project, packageId, edit)), edit }
}

/**
 * Dotted names bind single fields inside `targetModel`. The rate reads 3 from the row `win`, the
 * same number that the test below also gives as a fixed value.
 */
const NESTED = { 'targetModel.targetFieldName': 'static value', 'targetModel.rate': 'Task.goal' }

/**
 * Rows of all resources under the root come in one list; those without a `targetModel` drop out.
 */
const targetsOf = (project: Project) =>
  sentRows(project, 'Buffs').flatMap((row) => ('targetModel' in row ? [row.targetModel] : []))

test.each<[string, ShortBindings]>([
  ['part by part', NESTED],
  ['as a whole', { targetModel: { kind: 'static', value: { targetFieldName: 'value', rate: 3 } } }],
])('a child takes over what its parent has bound %s, and the same is sent', (_, bindings) => {
  const project = projectOf(buffs(bindings))
  const { result, boundIn, edited } = created(project, target())
  expect(result?.staying).toEqual([])
  // Both forms leave the parent entirely: 'targetModel.rate' becomes `rate` in the child, and a
  // whole static object becomes one static binding per member.
  expect(Object.keys(boundIn?.('Buff') ?? {})).toEqual(['name', 'expression', 'targetType', 'priority'])
  expect(boundIn?.('Target')).toMatchObject({ targetFieldName: 'value' })
  expect(targetsOf(project)).toMatchObject([{ targetFieldName: 'value', rate: 3 }])
  // The child now supplies the object that the parent's own bindings supplied before, so the sent
  // value must not change.
  expect(edited && targetsOf(edited)).toMatchObject([{ targetFieldName: 'value', rate: 3 }])
})

test('what the child has no field for stays, and is told', () => {
  // The child's model has no field `gone`, so this one binding stays in the parent under its full
  // name while the other two move.
  const { result, boundIn } = created(projectOf(buffs({ ...NESTED, 'targetModel.gone': 'static 1' })), target())
  expect(result?.staying).toEqual(['targetModel.gone'])
  expect(boundIn?.('Buff')).toMatchObject({ 'targetModel.gone': 1 })
})

test('a child with rows of its own reads what it took over in the rows of its parent', () => {
  // `Other` differs from the parent's mount `Task`, so the source of `rate` gets a parent scope
  // with the id of `Buff`. Without it, `Task.goal` would be looked up from a row of `Other`.
  const { edit } = created(projectOf(buffs(NESTED)), target({}, 'Other'))
  const rate = edit?.masterDataResources.get(idOf('Target'))?.declaredBindings.getPreferredByParameterName('rate')
  expect(rate).toMatchObject({ source: { scopes: [{ kind: 'parent', parentResourceId: 'md_Buff' }] } })
})

test('a field takes one child, a list takes any number', () => {
  const { edited } = created(projectOf(buffs(NESTED)), target())
  if (edited === undefined) throw new Error('the field is free')
  // A new id makes sure that the refusal comes from the occupied field and not from a repeated id.
  const second = { resource: { ...target().resource, id: idOf('Second') } }
  expect(created(edited, second)).toMatchObject({ refusal: { error: { code: 'intermediateResource.duplicated' } } })
  // Both children ask for index 0. The command sets the position itself, so the first gets 0 and
  // the next gets 1.
  const place = { model: 'buff/BuffTargetZuq', parent: 'Target.conditionZuqs.0' }
  const first = created(edited, { resource: resourceOf('First', place) })
  expect(first.result?.resource.parent).toMatchObject({ index: 0 })
  const next = first.edited && created(first.edited, { resource: resourceOf('Next', place) })
  expect(next?.result?.resource.parent).toMatchObject({ index: 1 })
})

test('a resource between a parent and a new child is made along with it, and used again', () => {
  const place = (newId: string) => ({
    parentId: idOf('Buff'),
    propertyName: KvxPropertyName.trusted('targetModel'),
    location: target().resource.location,
    childProperty: KvxPropertyName.trusted('conditionZuqs'),
    newId: idOf(newId),
  })
  // Made without a place in `conditionZuqs`, since the intermediate placement takes the place of
  // its parent.
  const condition = (name: string) => resourceOf(name, { model: 'buff/BuffTargetZuq' })
  const first = created(projectOf(buffs(NESTED)), { resource: condition('First'), intermediate: place('Between') })
  // The resource between gets the mount path of `Buff` and goes through the same transfer as a
  // child added directly, so it takes over both nested bindings.
  expect(first.edit?.masterDataResources.get(idOf('Between'))).toMatchObject({
    parent: { parentId: 'md_Buff', arrayProperty: 'targetModel', index: 0 },
    ownMountPath: { typeId: 'dt_Task' },
  })
  expect(Object.keys(first.boundIn?.('Between') ?? {})).toEqual(['targetFieldName', 'rate'])
  // The field now has a resource of that location, so it is used again: the child goes to index 1
  // of its list and the id offered here is not used.
  const next = first.edited && created(first.edited, { resource: condition('Next'), intermediate: place('Unused') })
  const parent = { kind: 'arrayElement', parentId: 'md_Between', arrayProperty: 'conditionZuqs', index: 1 }
  expect(next?.result?.resource.parent).toEqual(parent)
  expect(next?.edit?.masterDataResources.has(idOf('Unused'))).toBe(false)
})

test('a second action in a list makes the first one a resource of its own, and the same is sent', () => {
  const SUBTRACT = 'KvxExperience:SubExperienceByUserId'
  const request = {
    namespaceName: 'static levels',
    userId: 'static me',
    experienceName: 'static player',
    propertyId: 'Task.id',
    experienceValue: 'Task.price',
  }
  // The action first stands in the group `consumeActions` of `Rates` itself, not in a child
  // resource.
  const project = projectOf({
    Exchange: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
    Rates: {
      model: 'exchange/RateModel',
      parent: 'Exchange',
      mount: 'Task',
      bindings: { name: 'Task.id' },
      groups: { consumeActions: { action: SUBTRACT, request } },
    },
  })
  const { pkg } = requirePackage(project, packageId)
  const rates = pkg.masterDataResources.get(idOf('Rates'))
  if (rates === undefined) throw new Error('the fixture has the resource')
  const propertyName = KvxPropertyName.trusted('consumeActions')
  // `base` and `edited` are the same resource, so the draft brings no change of its own. The
  // existing action moves to the id in `movedIds`, and the added one gets `newId`.
  const second = addSecondAction({
    edit: { base: rates, edited: rates },
    propertyName,
    movedIds: [idOf('First')],
    newId: idOf('Second'),
  })
  const added = Result.unwrap(second({ project, pkg, catalog }))
  if (!('edit' in added)) throw new Error('the command edits the package')
  const { edit, result } = added
  expect(result).toBe('md_Second')
  expect(edit.masterDataResources.getArrayElementChildren(rates.id, propertyName)).toMatchObject([
    { id: 'md_First', actionProgram: { kind: 'concrete' }, parent: { index: 0 } },
    { id: 'md_Second', parent: { index: 1 } },
  ])
  // With the second action taken out again, only the moved first one is left, and what it sends
  // can be compared with what the group sent.
  const withoutSecond = edit.withFields({
    masterDataResources: edit.masterDataResources.removeAll([idOf('Second')]),
  })
  const edited = Result.unwrap(updateProjectPackage(project, packageId, withoutSecond))
  const pricesOf = (sent: Project) =>
    sentRows(sent, 'Exchange').flatMap((row) => ('consumeActions' in row ? [row.consumeActions] : []))
  // Without this check, two empty lists would pass as equal.
  expect(pricesOf(project)).toHaveLength(1)
  expect(pricesOf(edited)).toEqual(pricesOf(project))
})
