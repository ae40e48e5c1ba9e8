/*
 * Tells whether the value of a cell reaches nobody because the row's other values hide the fields
 * it would fill. A map made once per project structure and catalog lists the properties that fill
 * nothing but such fields; for a cell of one of them, the row is then evaluated in each resource
 * concerned. Resources of the whole project count, not just those of the package that reads the
 * cell.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { iterateMasterDataReads, readOf } from '#core/rows/binding-access/binding-reads.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { boundFieldOf } from '#core/transforms/binding-checks/schema/binding-fields.ts'
import { type ReadCell, sentRowOf, type WrittenRows } from '#core/transforms/resource-facts/cell-readers.ts'
import { cachedComputeWeakChain, entryOf, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { knownFieldsOf } from './required-fields.ts'
import { createCatalogResourceIndex } from './sending-resources.ts'

type FilledField = { readonly resource: MasterDataResource; readonly fieldName: KvxPropertyName }

const propertyKey = (rowSource: RowSourceCoordinate, propertyId: PropertyId): string =>
  `${RowSourceCoordinate.key(rowSource)} ${propertyId}`

const fieldsOfProjects = new WeakChainCache<ReadonlyMap<string, readonly FilledField[]>>()

/** The fields that a property fills, for properties that fill nothing but fields which other values may leave out. */
const hideableFieldsOf = (project: Project, catalog: Catalog): ReadonlyMap<string, readonly FilledField[]> =>
  cachedComputeWeakChain(fieldsOfProjects, [project.structure, catalog], '', () => {
    const fields = new Map<string, FilledField[]>()
    // Properties with at least one reader that cannot be hidden, such as the argument of an
    // action. One such use is enough to make the value matter.
    const others = new Set<string>()
    for (const pkg of project) {
      const bound = requirePackage(project, pkg.id)
      for (const resource of pkg.masterDataResources) {
        for (const read of iterateMasterDataReads(resource, readOf(bound, resource))) {
          const { owner, parameterName, actionProperty, rootProgram, sourceProperty: source } = read
          // A read that does not resolve names no property, so it speaks neither for nor against
          // hiding one.
          if (source.kind === 'failure') continue
          const key = propertyKey(source.value.coordinate, source.value.property.id)
          const isOfModel = owner.kind === 'domainProperty' && actionProperty === undefined && rootProgram !== true
          const mayBeHidden = isOfModel && boundFieldOf(parameterName, resource.location, catalog)?.mayBeHidden === true
          // Visibility is asked of the fields of the row itself, so a member such as
          // `rankThreshold.values` is noted under `rankThreshold`.
          const fieldName = KvxPropertyName.trusted(BindingParameterPath.topLevelName(parameterName))
          if (mayBeHidden) entryOf(fields, key, () => []).push({ resource, fieldName })
          else others.add(key)
        }
      }
    }
    // This has to wait until all resources are read, as a use that rules a property out may come
    // after one that was noted.
    for (const key of others) fields.delete(key)
    return fields
  })

/** Whether nobody gets the value, because other values of its row hide each field that it would fill. */
export function isInHiddenFields(rows: WrittenRows, cell: ReadCell): boolean {
  const { project, catalog, pkg, type } = rows
  const fields = hideableFieldsOf(project, catalog).get(propertyKey({ kind: 'ordinary', type }, cell.propertyId))
  const view = writerViewsOf(project, type).resolutionOf(pkg.id)
  // The row is only put together if the property is in the map at all.
  const row = fields && sentRowOf(rows, cell)
  if (fields === undefined || row === undefined || view.kind !== 'resolved') return false
  const reading = { row, properties: view.resolution.resolved.effectiveProperties }
  const { byResource } = createCatalogResourceIndex(project, catalog)
  // A list in the map holds at least one field, so `every` cannot hold for want of fields.
  return fields.every(({ resource, fieldName }) => {
    // A resource that is not in the index, or a field that is not plainly `hidden`, counts as
    // getting the value.
    const sending = byResource.get(resource)
    return sending !== undefined && knownFieldsOf(sending, reading).evaluation.fieldVisibility(fieldName) === 'hidden'
  })
}
