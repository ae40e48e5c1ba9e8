/*
 * Fills a project with what the creation dialogs can make from the real catalog and checks it from
 * two sides. everyMasterData follows the offers of the tree until a round brings nothing new, and
 * both tests start from its result. The first compares the models reached with the catalog and
 * goes on to user data; the second tries each value of each enum field and asks whether the edit
 * is admitted. Problems are gathered as text and compared with an empty list, so a failure names
 * all of them at once.
 */
import { expect, test } from 'vitest'
import { type FormField, getModelFormSchema } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull, nonNullDefaultOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { withModelBindings } from '#core/editing/bindings/model-bindings.ts'
import { putBinding } from '#core/editing/bindings/put-binding.ts'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import { createMasterDataResource, type NewMasterDataResource } from '#core/editing/resources/create/create-resource.ts'
import { judgeNewResource } from '#core/editing/resources/create/judge-new-resource.ts'
import { ownKeysOf, proposeKeys } from '#core/editing/resources/create/key-proposals.ts'
import { buildNewObject, isObjectOfItsOwn } from '#core/editing/resources/create/new-object.ts'
import { buildNewResource } from '#core/editing/resources/create/new-resource.ts'
import { offeredModelsAt } from '#core/editing/resources/create/offered-models.ts'
import { openFields } from '#core/editing/resources/create/start-bindings.ts'
import {
  buildNewUserData,
  createUserDataResource,
  offeredUserData,
  planUserDataResourceCreation,
} from '#core/editing/resources/create/user-data-plan.ts'
import { judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import { loaderValues } from '#core/editing/resources/user-data/loader-values.ts'
import { playerFields } from '#core/editing/resources/user-data/player-fields.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  resolveRequirements,
  staticValueBinding,
} from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { userDataSaveErrors } from '#core/transforms/saving/user-data/user-data-errors.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { visibleFields } from '#ui/pages/master-data-resource/fields/visible-fields.ts'
import { packageTreeModel } from '#ui/pages/package/tree/tree-model.ts'
import type { TreeNode } from '#ui/pages/package/tree/tree-nodes.ts'

const t = await strictTranslator('en')
/**
 * Must match the key under which everyMasterData has its package built, for the package is looked
 * up by it.
 */
const packageId = PackageId.trusted('game')

/**
 * Names have the form service/model, the same as those collected from the created resources, so
 * the lists can be compared.
 */
const modelsOf = (kind: 'masterData' | 'userData'): readonly string[] =>
  Array.from(catalog).flatMap(({ serviceName, models }) =>
    models
      .toArray()
      .filter(({ dataKind }) => dataKind === kind)
      .map(({ name }) => `${serviceName}/${name}`),
  )

/** Where the tree of the package offers to add master data. */
function offeredPlaces(project: Project): readonly CreateLocation[] {
  const bound = requirePackage(project, packageId)
  // Offers can sit at any depth, so the walk goes through the children as well. A node's own offer
  // comes before theirs, and offers of other kinds are passed over.
  const placesIn = (nodes: readonly TreeNode[]): readonly CreateLocation[] =>
    nodes.flatMap(({ add, children }) => [
      ...(add?.kind === 'masterDataResource' ? [add.location] : []),
      ...placesIn(children),
    ])
  return placesIn(packageTreeModel({ bound, catalog, t, language: 'en', canAsk: () => true }).nodes)
}

/**
 * Runs a command on the package as it stands in the given project. Callers must carry on with the
 * returned project, for the change is only in there; an outcome without an edit gives back the
 * same one.
 */
function run<Value>(project: Project, command: PackageCommand<Value, unknown>): Project {
  const outcome = Result.unwrap(command({ project, pkg: requirePackage(project, packageId).pkg, catalog }))
  return 'edit' in outcome ? Result.unwrap(updateProjectPackage(project, packageId, outcome.edit)) : project
}

/** A choice decides which lists there are below: one resource for each value. */
function withEachChoice(built: NewMasterDataResource): readonly NewMasterDataResource[] {
  const { resource } = built
  const bindings = resource.declaredBindings.toArray()
  const fields = Result.unwrap(getModelFormSchema({ catalog, ...resource.location }))
  // Only the first open enum field is varied, since the loop returns there; choices are not
  // combined across fields. Three values give three resources, each with its value added to the id
  // so that they do not collide in the package.
  for (const { name, type } of openFields(fields, bindings)) {
    if (type.kind !== 'enum') continue
    return type.values.map(({ value }) => {
      const chosen = staticValueBinding(BindingParameterPath.trusted(name), value)
      return {
        ...built,
        resource: {
          ...resource,
          id: MasterDataResourceId.trusted(`${resource.id}_${value}`),
          declaredBindings: ValueBindingCollection.of([...bindings, chosen]),
        },
      }
    })
  }
  // No open field is an enum, so the resource is made once, as built.
  return [built]
}

/** All that the dialogs can make, one below the other. */
function everyMasterData(): Project {
  let project = buildProject({ game: {} })
  const made = new Set<string>()
  // A new resource can open new places in the tree, so the offers are read again until a round
  // adds nothing. Starting at -1 lets the first round run on an empty set: -1 < 0 holds and before
  // becomes 0. If that round makes 5, then 0 < 5 starts another, and a round that stays at 5 ends
  // the loop.
  for (let before = -1; before < made.size; ) {
    before = made.size
    for (const place of offeredPlaces(project)) {
      // Read anew for each place, because earlier places of the same round have already changed
      // the project.
      const { pkg } = requirePackage(project, packageId)
      for (const { model } of Result.unwrap(offeredModelsAt(place, { pkg, catalog }))) {
        const name = `${model.serviceName}/${model.name}`
        // With the property name in the key, a model that fits under several intermediate arrays
        // is made once for each. Elsewhere it is made once in all, at the first place that offers
        // it.
        const between = place.kind === 'intermediateArrayChild' ? place.intermediate.propertyName : ''
        if (made.has(`${name} ${between}`)) continue
        made.add(`${name} ${between}`)
        const { location } = model
        const keys = ownKeysOf(catalog, location)
        const proposed = proposeKeys({ keys, location, structure: project.structure })
        const entered = keys.map(({ fieldName }) => [fieldName, { kind: 'static', value: '1' }] as const)
        // Later entries of a Map win, so a proposed key replaces the entered '1', which remains
        // only for keys without a proposal.
        const built = buildNewResource({ catalog, place, location, keys: new Map([...entered, ...proposed]) })
        if (built === undefined) throw new Error(`${name} cannot be built`)
        const judged = judgeNewResource(built, { project, pkg: requirePackage(project, packageId).pkg, catalog })
        // The name stands on both sides so that a failed comparison shows which model it was.
        expect([name, Result.unwrap(judged).kind]).toEqual([name, 'admitted'])
        // The judgement above was for the resource as built; its variants are stored one after the
        // other, each in the project that the last one left.
        for (const each of withEachChoice(built)) project = run(project, createMasterDataResource(each))
      }
    }
  }
  return project
}

test('every model of the catalog can be created from the tree, with an editor for all keys', () => {
  const project = everyMasterData()
  const { pkg } = requirePackage(project, packageId)
  const made = new Set(
    Array.from(pkg.masterDataResources, ({ location }) => `${location.service}/${location.modelName}`),
  )
  expect(modelsOf('masterData').filter((name) => !made.has(name))).toEqual([])

  const offered = offeredUserData({ pkg, catalog }, undefined)
  // Both sides are sorted, so order does not matter, but a model that is missing or offered twice
  // fails.
  expect(offered.map(({ model }) => `${model.serviceName}/${model.name}`).sort()).toEqual(
    [...modelsOf('userData')].sort(),
  )
  // Only the first master offered for a model is tried. Where there is none, the plan is made
  // without a linked resource.
  const lacking = offered.flatMap(({ model, masters: [master] }): readonly string[] => {
    const name = `${model.serviceName}/${model.name}`
    const { location } = model
    const plan = planUserDataResourceCreation({ model, linkedMasterResourceId: master?.id, pkg, catalog })
    if (plan.kind === 'blocked') return [`${name}: ${plan.reason}`]
    // Each key is answered with skip and not with a value, since the question below is only
    // whether it has an editor.
    const keys = new Map(plan.keys.map(({ fieldName }) => [fieldName, { kind: 'skip' }] as const))
    const id = UserDataResourceId.trusted('ud_new')
    const resource = buildNewUserData({ id, location, plan, keys })
    if (resource === undefined) return [`${name} cannot be built`]
    // The new project is used for this model alone. The outer one is not replaced, so each model
    // is tried on the same ground.
    const bound = requirePackage(run(project, createUserDataResource(resource)), packageId)
    const fields = playerFields({ bound, catalog, resource }, model)
    // A value can be edited in either of two places, as a player field or as a loader value, so
    // the names of both count.
    const editable = new Set<string>([
      ...fields.map(({ slot }) => slot.name),
      ...loaderValues(model, catalog).map(({ path }) => path),
    ])
    // These need an editor: the keys of the plan and the literal slots of the loader's
    // constructor. If a and b are asked and a and c are editable, only b is reported.
    const asked = [
      ...plan.keys.map(({ fieldName }) => fieldName),
      ...catalog.bind.getLoaderCtorLiteralSlots(model).slots.keys(),
    ]
    return [
      ...userDataSaveErrors({ bound, catalog, resource }).map(({ error }) => `${name}: ${JSON.stringify(error)}`),
      ...asked.filter((key) => !editable.has(key)).map((key) => `${name} has no editor for ${key}`),
    ]
  })
  expect(lacking).toEqual([])
})

/** A value that fits, with all that is required inside it. Names of other resources are chosen, not typed. */
function sampleOf(type: CatalogSchemaType): StaticValue {
  switch (type.kind) {
    case 'enum':
      return type.values[0]?.value ?? ''
    case 'array':
      // One element and not an empty list, so that what is required inside an element is filled in
      // too.
      return [sampleOf(type.elementType)]
    // Members that accept null are left out and the rest are filled in turn. A model that required
    // itself, directly or through an array, would never come to an end here.
    case 'innerModel': {
      const required = resolveRequirements(type.properties, []).filter((member) => !acceptsNull(member))
      return Object.fromEntries(required.map((member) => [member.name, sampleOf(member.type)]))
    }
    case 'primitive':
      // A timestamp needs text in its own format, so it is dealt with before the general rule for
      // primitives.
      if (type.primitiveType === 'timestamp') return '2030-01-01T00:00:00Z'
      return type.primitiveType === 'string' ? 'a' : (nonNullDefaultOf(type) ?? null)
    default:
      return 'a'
  }
}

test('whatever is chosen on the page of a resource can be applied at once, and completed there', () => {
  const project = everyMasterData()
  const bound = requirePackage(project, packageId)
  const { pkg } = bound
  // Judges an edit against the resource stored under the same id without storing it, so the
  // choices do not build on each other. An admitted edit gives no line, any other outcome gives
  // one.
  const refused = (edited: MasterDataResource) => {
    const stored = pkg.masterDataResources.get(edited.id)
    const outcome = judgeMasterDataEdit({ project, pkg, catalog, stored, edited })
    return outcome.kind === 'admitted' ? [] : [JSON.stringify(outcome)]
  }
  let choices = 0
  const problems = pkg.masterDataResources.toArray().flatMap((resource) => {
    const fields = Result.unwrap(getModelFormSchema({ catalog, ...resource.location }))
    // The choice under test passes its value in; without a value the field gets a sample that fits
    // its type.
    const fill = (edited: MasterDataResource, { name, type }: FormField, value = sampleOf(type)) =>
      withModelBindings(edited, fields, (all) =>
        putBinding(all, staticValueBinding(BindingParameterPath.trusted(name), value)),
      )
    // One entry for each value of each enum field: two fields with 2 and 3 values give 5 choices.
    const offered = fields.flatMap((field) =>
      field.type.kind === 'enum' ? field.type.values.map(({ value }) => ({ field, value })) : [],
    )
    return offered.flatMap(({ field, value }) => {
      choices += 1
      const chosen = fill(resource, field, value)
      let whole = chosen
      // Open fields are filled one at a time and asked for again after each, since a value can
      // change which others are open. It stops when none is left or when the first open one is a
      // zuqRef, which has to be chosen; fields behind that one stay open. Each pass must close the
      // field it fills, or the loop would not end.
      for (;;) {
        const [open] = openFields(fields, whole.declaredBindings.toArray())
        const next = fields.find(({ name }) => name === open?.name)
        if (next === undefined || next.type.kind === 'zuqRef') break
        whole = fill(whole, next)
      }
      // Looks at the resource right after the choice, not at the completed one: objects that are
      // shown and cannot be null must be possible to create at that moment.
      const objects = visibleFields(fields, { bindings: chosen.declaredBindings.toArray() })
        .filter((each) => isObjectOfItsOwn(each) && !acceptsNull(each))
        .filter((each) => buildNewObject({ bound, catalog, parent: chosen, field: each }) === undefined)
      // Both states are judged: the choice by itself, and the resource with its open fields
      // filled.
      return [...refused(chosen), ...refused(whole), ...objects.map(({ name }) => `${name} cannot be made`)].map(
        (problem) => `${resource.location.modelName}.${field.name} = ${value}: ${problem}`,
      )
    })
  })
  // An empty list of problems would also result from trying nothing, so the number of choices is
  // checked first.
  expect(choices).toBeGreaterThan(100)
  expect(problems).toEqual([])
})
