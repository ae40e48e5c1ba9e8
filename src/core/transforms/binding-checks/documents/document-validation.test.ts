/*
 * Validates a resource against an earlier state of itself and counts the errors of its action
 * programs. The same edits are tried with concrete actions and with transform calls, all bound to
 * one list property. `questionOf` builds a new project on each call, so the earlier and the edited
 * resource share no objects.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { validateResourceBindingDocument } from './document-validation.ts'

/**
 * `count` is a number in the transform below, so a text such as 'many' serves as the wrong value.
 */
const fixed = (parameterName: string, value: string | number) => ({ kind: 'static', parameterName, value })

/** Gives one item for each count. */
const concrete = (count: string | number) => ({
  kind: 'concrete',
  actionName: 'KvxShop:AcquirePurchaseByUserId',
  requestBindings: [
    fixed('namespaceName', 'main'),
    fixed('userId', 'me'),
    fixed('itemName', 'a'),
    fixed('count', count),
  ],
})

/** Calls a transform that takes a number. */
const transform = (count: string | number) => ({
  kind: 'transform',
  invocation: {
    target: { kind: 'selected', transformPackageId: 'game', transformId: 'at_gift' },
    arguments: [{ parameterName: 'count', source: { kind: 'static', value: count } }],
  },
})

/**
 * All programs go to `acquireActions`, so only position and content tell them apart. The ids
 * `md_Items` and `at_gift` must match the keys `Items` and `gift` used here.
 */
function questionOf(programs: readonly object[]) {
  const actionPropertyBindings = programs.map((program) => ({ propertyName: 'acquireActions', program }))
  const project = buildProject({
    game: {
      types: { Item: { properties: { acquireActions: 'acquireAction[]' } } },
      transforms: { gift: { parameters: { count: 'int32' } } },
      masterData: { Items: { model: 'shop/ItemModel', mount: 'Item', actionPropertyBindings } },
    },
  })
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Items'))
  if (resource === undefined) throw new Error('the fixture has the resource')
  return { catalog, pkg, project, resource }
}

test.each<[string, (count: string | number) => object]>([
  ['actions', concrete],
  ['calls', transform],
])('of several equal %s for one property an edit answers for those that it changes', (_, programOf) => {
  // The earlier state already holds one wrong program, at index 1.
  const previous = questionOf([programOf(1), programOf('many')]).resource
  const errorsAfter = (...counts: readonly (string | number)[]) =>
    validateResourceBindingDocument({ ...questionOf(counts.map(programOf)), previous }).documentIssues.errors.length
  expect(errorsAfter(1, 'many')).toBe(0)
  // The swap puts 'many' at index 0, where 1 stood before. A comparison by position alone would
  // count it as changed.
  expect(errorsAfter('many', 1)).toBe(0)
  // 'few' is as wrong as 'many' but did not occur before, so one error is expected.
  expect(errorsAfter(1, 'few')).toBe(1)
})
