/*
 * Takes a built package apart into plain lists and puts it together again, once as it was and once
 * with a clash in each list that is checked for duplicates. The first test expects an equal
 * package, the second one problem per clashing collection. Both share the lists in contents, which
 * are copied and never altered.
 */
import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { buildPackageFromContents, type PackageContents } from './package-contents.ts'

/**
 * Thing bears the name that base gives to its Item, which makes the later clash one of names. The
 * row axe is hidden under two types, which is allowed and must not count as a duplicate.
 */
const [pkg, other] = buildPackages({
  base: {
    types: { Item: {}, Shop: {} },
    rows: { Item: { sword: {} } },
    changes: { 'core.Item': { axe: 'hidden' }, 'core.Shop': { axe: 'hidden' } },
    masterData: { Items: { model: 'shop/ItemModel' } },
    userData: { Items: { model: 'shop/Purchase' } },
    transforms: { pay: {} },
    components: { Item: [] },
  },
  other: { types: { Thing: { name: 'Item' } } },
})
if (!pkg || !other) throw new Error('two packages were built')

const contents: PackageContents = {
  domainTypes: pkg.domainTypes.toArray(),
  masterDataResources: pkg.masterDataResources.toArray(),
  userDataResources: pkg.userDataResources.toArray(),
  authoredInstances: pkg.authoredInstances.toArray(),
  overlayInstances: pkg.overlayInstances.toArray(),
  actionTransforms: pkg.actionTransforms.toArray(),
  uiComponents: pkg.uiComponents.toArray(),
  codeTemplates: pkg.codeTemplates,
}

test('a package is built from the lists of its contents', () => {
  expect(buildPackageFromContents(pkg.structure, contents)).toEqual(Result.success(pkg))
})

test('the problems of all collections are told together', () => {
  const [item] = contents.domainTypes
  const [named] = other.domainTypes
  const [overlay] = contents.overlayInstances
  if (!item || !named || !overlay) throw new Error('the packages hold these')
  // The overlays now list axe three times, twice for one type and once for the other. Only the
  // pair of the same type may be reported.
  const doubled: PackageContents = {
    domainTypes: [...contents.domainTypes, named],
    masterDataResources: [...contents.masterDataResources, ...contents.masterDataResources],
    userDataResources: [...contents.userDataResources, ...contents.userDataResources],
    authoredInstances: [...contents.authoredInstances, ...contents.authoredInstances],
    overlayInstances: [...contents.overlayInstances, overlay],
    actionTransforms: [...contents.actionTransforms, ...contents.actionTransforms],
    uiComponents: [...contents.uiComponents, ...contents.uiComponents],
    codeTemplates: pkg.codeTemplates,
  }
  // The array has to match in length and order, so the problems follow the order in which the
  // collections are built. Doubled transforms repeat their names too, yet a single problem comes
  // out, since a collection stops at one error.
  expect(buildPackageFromContents(pkg.structure, doubled)).toMatchObject({
    kind: 'failure',
    error: [
      { collection: 'domainTypes', kind: 'duplicateDomainTypeName', name: 'Item', entries: [item, named] },
      { kind: 'duplicateMasterDataResourceId', id: 'md_Items', entries: doubled.masterDataResources },
      { kind: 'duplicateUserDataResourceId', id: 'ud_Items' },
      { kind: 'duplicateAuthoredInstanceRowKey', rowKey: 'row_sword' },
      { kind: 'duplicateOverlayInstanceSourceId', sourceInstanceId: 'axe', entries: [overlay, overlay] },
      { kind: 'duplicateActionTransformId', id: 'at_pay' },
      { kind: 'duplicateUiComponentDefinitionId', id: 'ui_Item' },
    ],
  })
})
