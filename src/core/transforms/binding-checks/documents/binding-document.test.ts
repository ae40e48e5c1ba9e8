/*
 * Checks how the programs of a master data resource are sorted by property, in which order they
 * are listed for checking, and when the fields of its model can be resolved. `itemOf` prepares one
 * type and one resource in a single package, and each test passes its result on to the function
 * under test.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectActionPropertyInfos, filterActionPropertyInfosByModel } from './action-property-infos.ts'
import { buildBindingDocument, documentPrograms } from './binding-document.ts'
import { resolveResourceModelFields } from './resource-model-fields.ts'

/**
 * `code` takes no actions and yields no info. `bonus` does yield one, but the model has no
 * matching field, so the filter drops it.
 */
const properties = {
  code: 'string',
  acquireActions: 'acquireAction[]',
  /** One action fits into a list. */
  consumeActions: 'consumeAction',
  /** The field of that name takes actions of another category. */
  verifyActions: 'consumeAction[]',
  bonus: 'acquireAction',
}

function itemOf(resource: Omit<ShortMasterData, 'model'>, model = 'shop/ItemModel') {
  const project = buildProject({
    game: { types: { Item: { properties } }, masterData: { Item: { model, ...resource } } },
  })
  const { pkg, project: held } = requirePackage(project, PackageId.trusted('game'))
  const [type] = held.typeIndex.resolvedTypesInPackage(pkg).values()
  const [item] = pkg.masterDataResources.toArray()
  // Also narrows both values for the type checker, since the destructuring above may yield
  // undefined.
  if (type === undefined || item === undefined) throw new Error('the fixture has no type or no resource')
  const infos = collectActionPropertyInfos(type.resolved.effectiveProperties.ordered)
  const itemModel = smallCatalog.getModelFor(item.location)
  // Where the catalog has no such model, `model` is undefined and the filter keeps all infos.
  return { item, infos: filterActionPropertyInfosByModel(infos, itemModel), model: itemModel }
}

const acquire = { action: 'KvxShop:AcquirePurchaseByUserId' }
const verify = { action: 'KvxShop:VerifyPurchaseByUserId' }
const consume = { action: 'KvxShop:ConsumePurchaseByUserId' }

// The type gives `verifyActions` the category consume and the model gives it verify, so its info
// is filtered out. It comes back through the model because a program names it, and therefore
// stands last with the model's category. `consumeActions` keeps its entry although no program
// names it.
test('programs belong to the action properties of the type, else to the field of the model that takes actions', () => {
  const { item, infos, model } = itemOf({ groups: { bonus: acquire, acquireActions: acquire, verifyActions: verify } })
  const { actionProperties, orphanActionProperties } = buildBindingDocument(item, infos, model)
  expect(
    Array.from(actionProperties.values(), ({ programs, ...info }) => ({ ...info, count: programs.length })),
  ).toEqual([
    { propertyName: 'acquireActions', category: 'acquire', isList: true, count: 1 },
    { propertyName: 'consumeActions', category: 'consume', isList: false, count: 0 },
    { propertyName: 'verifyActions', category: 'verify', isList: true, count: 1 },
  ])
  // No info is left for `bonus` and the model offers no action field of that name, so its program
  // has nowhere to go.
  expect([...orphanActionProperties.keys()]).toEqual(['bonus'])
})

test('the program of the resource itself is checked before those of its fields', () => {
  // The groups are written with `consumeActions` first, yet `acquireActions` is expected first,
  // because the order follows the properties of the type. Both have index 0, as programs are
  // counted within their own property.
  const { item, infos, model } = itemOf({
    program: acquire,
    groups: { consumeActions: consume, acquireActions: acquire },
  })
  const programs = documentPrograms({
    document: buildBindingDocument(item, infos, model),
    rootCategory: 'acquire',
  })
  expect(programs.map(({ scope }) => scope)).toEqual([
    { kind: 'rootProgram' },
    { kind: 'actionProperty', propertyName: 'acquireActions', programIndex: 0 },
    { kind: 'actionProperty', propertyName: 'consumeActions', programIndex: 0 },
  ])
})

// A blank action name counts as not chosen yet, so it succeeds, whereas a name that the catalog
// lacks fails.
test.each([
  ['a model that the catalog has', 'shop/ItemModel', undefined, 'success'],
  ['a model that it lacks', 'shop/GoneModel', undefined, 'modelSchemaUnresolved'],
  ['an action', 'transaction/AcquireAction', acquire, 'success'],
  ['an action that it lacks', 'transaction/AcquireAction', { action: 'KvxShop:Gone' }, 'actionSchemaUnresolved'],
  ['no action yet', 'transaction/AcquireAction', { action: ' ' }, 'success'],
])('the fields of a resource for %s', (_, model, program, expected) => {
  // The `program` key is left out altogether when the row has none.
  const fields = resolveResourceModelFields(itemOf(program === undefined ? {} : { program }, model).item, smallCatalog)
  expect(fields.kind === 'success' ? fields.kind : fields.error.kind).toBe(expected)
})
