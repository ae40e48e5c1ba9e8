import fc from 'fast-check'
import { expect, test } from 'vitest'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { randomResourceTrees } from '#fixtures/random-resource-trees.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { propertyReadersOf } from './property-readers.ts'
import { enumeratePropertyUsages } from './property-usages.ts'
import { rowSourceUsageTarget } from './usage-targets.ts'

type Place = { readonly rowSource: RowSourceCoordinate; readonly property: DomainTypeProperty }

/** Every property of every type, and of the elements in their lists. */
const placesIn = (project: Project): readonly Place[] =>
  [...project].flatMap((pkg) =>
    [...project.typeIndex.resolvedTypesInPackage(pkg).values()].flatMap(({ canonicalType, declaration, resolved }) => {
      if (canonicalType === undefined || canonicalType.packageId !== declaration.packageId) return []
      const within = (properties: readonly DomainTypeProperty[], lists: readonly PropertyId[]): readonly Place[] =>
        properties.flatMap((property) => {
          const [first, ...further] = lists
          const rowSource: RowSourceCoordinate =
            first === undefined
              ? { kind: 'ordinary', type: canonicalType }
              : {
                  kind: 'inlineElement',
                  hostType: canonicalType,
                  declaringHost: resolved.properties.requireDeclaringType(first),
                  propertyPath: [first, ...further],
                }
          const schema = elementSchemaOf(property.type)
          const elements = schema === undefined ? [] : InlineElementSchema.effectiveProperties(schema).ordered
          // A list that only holds rows is no certain use for the search, though nothing is sent without it.
          const own = schema === undefined ? [{ rowSource, property }] : []
          return [...own, ...within(elements, [...lists, property.id])]
        })
      return within(resolved.effectiveProperties.ordered, [])
    }),
  )

/** Which places are read for certain, by the index and by the search that it spares. */
function readPlaces(project: Project) {
  const readers = propertyReadersOf(project, catalog)
  const places = placesIn(project)
  const texts = (found: readonly Place[]) =>
    found.map(({ rowSource, property }) => `${RowSourceCoordinate.key(rowSource)} ${property.id}`)
  return {
    indexed: texts(
      places.filter(({ rowSource, property }) => readers.needsOf(RowSourceCoordinate.key(rowSource), property.id)),
    ),
    searched: texts(
      places.filter(({ rowSource, property }) =>
        [...project].some(({ id }) => {
          const bound = requirePackage(project, id)
          const target = rowSourceUsageTarget(bound, rowSource, property.id)
          const resources = { masterData: bound.pkg.masterDataResources, userData: [] }
          return enumeratePropertyUsages(bound, catalog, target, property, resources).some(
            (usage) =>
              usage.determination === 'determined' && !('source' in usage && usage.source.kind === 'actionProgram'),
          )
        }),
      ),
    ),
  }
}

test('the index finds what a search for each property finds, in trees of resources', () => {
  fc.assert(
    fc.property(randomResourceTrees, (project) => {
      const { indexed, searched } = readPlaces(project)
      expect(indexed).toEqual(searched)
    }),
    { numRuns: 200 },
  )
})

test('and in a project with bindings of all kinds', () => {
  const { indexed, searched } = readPlaces(largeProject({ packages: 6, types: 30, rows: 0, resources: true }))
  expect(indexed.length).toBeGreaterThan(10)
  expect(indexed).toEqual(searched)
})
