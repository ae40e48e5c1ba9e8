/*
 * Checks the master data formats of the real catalog against its models. The nested elements are
 * flattened once into a list in which an entry knows its dotted place and the element above it.
 * Rules about nesting thereby become simple filters, and a failure names the places that break
 * them.
 */
import { expect, test } from 'vitest'
import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'

type PlacedElement = MasterDataElement & { readonly place: string; readonly above?: MasterDataElement }

const formats = [...realCatalog].flatMap(({ serviceName, models, masterData }) =>
  masterData === undefined ? [] : [{ serviceName, models, ...masterData }],
)
const elements = formats.flatMap((format) => withChildren(format.elements, format.serviceName))

/**
 * Lists an element before its children, with places such as
 * `skillTree.nodeModels.returnAcquireActions`. `above` stays undefined at the top.
 */
function withChildren(list: readonly MasterDataElement[], path: string, above?: MasterDataElement): PlacedElement[] {
  return list.flatMap((element) => {
    const place = `${path}.${element.name}`
    return [{ ...element, place, above }, ...withChildren(element.children ?? [], place, element)]
  })
}

const places = (found: readonly PlacedElement[]): string[] => found.map(({ place }) => place)

test('the model that takes the whole document is no model of the service', () => {
  expect(formats.filter(({ models, masterDataModelName }) => models.has(masterDataModelName))).toEqual([])
})

test('an element holds plain values or a model, at the top one of its own service', () => {
  const top = formats.flatMap(({ serviceName, elements: listed }) =>
    listed.map(({ modelRef }) => [modelRef?.service, serviceName]),
  )
  // A top element without a model has an undefined service here and so fails as well.
  expect(top.filter(([service, own]) => service !== own)).toEqual([])
  const dangling = elements.filter(({ modelRef, parsedType }) =>
    modelRef === undefined
      ? parsedType.terminal.kind !== 'primitive'
      : realCatalog.getModel(modelRef.service, modelRef.model) === undefined,
  )
  expect(places(dangling)).toEqual([])
})

test('an element is a property of the element above, a list exactly when it may hold more than one item', () => {
  const deviating = elements.filter(({ name, parsedType, maximumItems, above }) => {
    if (above === undefined) return false
    const model = above.modelRef && realCatalog.getModel(above.modelRef.service, above.modelRef.model)
    // With `maximumItems` of 1 the property must have the plain type, with 2 or more the same type
    // behind `[]`.
    const type = maximumItems > 1 ? `[]${parsedType.typeString}` : parsedType.typeString
    // A missing model or property gives undefined, which equals no type and is thus reported.
    return model?.getProperty(name)?.parsedType.typeString !== type
  })
  expect(places(deviating)).toEqual(['skillTree.nodeModels.returnAcquireActions'])
})

test('a model has the same elements below it wherever it is an element', () => {
  const byType = Map.groupBy(elements, ({ parsedType }) => parsedType.typeString)
  // Comparing with the first occurrence is enough, as equality carries over to the others.
  for (const [type, [first, ...others]] of byType) {
    for (const other of others) expect(other.children, type).toEqual(first?.children)
  }
})
