/*
 * Checks the types of single bindings of a purchase whose rows come from `Item`, and compares the
 * findings as text made of parameter and reason. Errors and warnings are put into one list, errors
 * first, so a row does not say which of the two it expects.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { validateUserDataBindingTypes } from './user-data-types.ts'

// The fourth value takes the mount away: `Item.total` fits `count` in the first row and gives
// `differentMountPath` in the last. The target `gone` gives no finding, because this check passes
// over names that the schema lacks.
test.each<[string, Readonly<Record<string, string>>, readonly string[], mount?: 'none']>([
  ['takes a number of its own size', { count: 'Item.total' }, []],
  ['is too small for the number', { count: 'Item.price' }, ['count: primitiveMismatch']],
  ['gives the key by which the record is found', { itemName: 'Item.code' }, []],
  ['gives a number for such a key', { itemName: 'Item.price' }, ['itemName: primitiveMismatch']],
  ['is a list of records', { count: 'Item.prices' }, ['count: ownedInlineElementUnsupported']],
  ['is bound to a field that is gone', { gone: 'Item.price' }, []],
  ['is gone', { count: 'Item.gone' }, ['count: propertyMissing']],
  ['belongs to other rows', { count: 'Shelf.size' }, ['count: differentMountPath']],
  ['belongs to rows that are no longer filled', { count: 'Item.total' }, ['count: differentMountPath'], 'none'],
])('a property of user data that %s', (_, bindings, expected, mount) => {
  // With elements of its own `prices` is a list, so binding it to `count` offers many records
  // where one number is taken.
  const prices = { elements: { amount: 'int32' } }
  const project = buildProject({
    game: {
      types: {
        Item: { properties: { code: 'string', price: 'int32', total: 'int64', prices } },
        Shelf: { properties: { size: 'int64' } },
      },
      userData: { Bought: { model: 'shop/Purchase', bindings, ...(mount === undefined && { mount: 'Item' }) } },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Bought'))
  const model = resource && catalog.getModelFor(resource.location)
  const slots = model && catalog.resolveResourceModelProperties(model, 'userData')
  if (resource === undefined || model === undefined || slots?.kind !== 'success') {
    throw new Error('the fixture has the resource and its model')
  }
  const { errors, warnings } = validateUserDataBindingTypes({ model, properties: slots.value, resource, bound })
  // Another code is kept as it is, so an unexpected error makes the comparison fail instead of
  // getting lost.
  const found = errors.map((error) =>
    error.code === 'bindingTypeIncompatible' ? `${error.parameterName}: ${error.incompatibility.kind}` : error.code,
  )
  const lost = warnings.map((warning) =>
    'reason' in warning && 'parameterName' in warning ? `${warning.parameterName}: ${warning.reason}` : warning.kind,
  )
  expect([...found, ...lost]).toEqual(expected)
})
