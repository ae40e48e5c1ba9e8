import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { createEmptyPackageCollections, type Package } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { mapTypedValues, type TypedValue } from '#core/model/project/typed-values.ts'
import { MasterDataResourceCollection, UserDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { isUserDataResource } from '#core/model/resources/user-data-resource.ts'
import { idsIn, mapIds } from '#core/rows/composition/id-changes/followed-values.ts'
import {
  type InstanceIdChange,
  idChangeOf,
  prepareInstanceIdChanges,
} from '#core/rows/composition/id-changes/id-changes.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import type { EditedResource, NamedRow, ResourceEdit } from './edited-fields.ts'

/** The rows that the fixed values of an edit name. */
export function namedRowsOf({ base, edited }: ResourceEdit, bound: ProjectPackage): readonly NamedRow[] {
  const rows = new Map<AuthoredValueRowKey, NamedRow>()
  for (const resource of [base, edited]) {
    withMappedValues(resource, bound, ({ value, rowType: type }) => {
      for (const oldId of type === undefined ? [] : idsIn(value)) {
        for (const { id: packageId, authoredInstances } of bound.project) {
          const [row] = type === undefined ? [] : (authoredRowsById(authoredInstances.getByType(type)).get(oldId) ?? [])
          if (row !== undefined) rows.set(row.rowKey, { type: row.type, oldId, packageId, rowKey: row.rowKey })
        }
      }
      return value
    })
  }
  return [...rows.values()]
}

/** The same edit with the ids that the rows have now which it names. */
export function withPresentIds<Resource extends EditedResource>(
  edit: ResourceEdit<Resource>,
  bound: ProjectPackage,
): ResourceEdit<Resource> {
  const { namedRows: rows = [] } = edit
  const moved = rows.flatMap(({ type, oldId, packageId, rowKey }): readonly InstanceIdChange[] => {
    const newId = bound.project.getPackage(packageId)?.authoredInstances.get(rowKey)?.id ?? oldId
    return newId === oldId ? [] : [{ type, oldId, newId }]
  })
  if (moved.length === 0) return edit
  // Several packages may write one row, and give it different ids.
  const changes = prepareInstanceIdChanges(
    new Map(
      moved.map((change) => [`${change.type.packageId}/${change.type.domainTypeId}/${change.oldId}`, change]),
    ).values(),
  )
  const follow = (resource: Resource): Resource =>
    withMappedValues(resource, bound, ({ value, rowType }) =>
      rowType === undefined ? value : mapIds(value, (id) => idChangeOf(changes, rowType, id)?.newId ?? id),
    )
  return { ...edit, base: follow(edit.base), edited: follow(edit.edited) }
}

/** The values are read as those of a package that has nothing but this resource. */
function withMappedValues<Resource extends EditedResource>(
  resource: Resource,
  { pkg, project }: ProjectPackage,
  map: (typed: TypedValue) => StaticValue,
): Resource {
  const alone = pkg.withFields({ ...createEmptyPackageCollections(), ...collectionOf(resource) })
  const mapped: Package = mapTypedValues(alone, project, map)
  const found = isUserDataResource(resource)
    ? mapped.userDataResources.get(resource.id)
    : mapped.masterDataResources.get(resource.id)
  return found === undefined || found === resource ? resource : { ...resource, ...found }
}

const collectionOf = (resource: EditedResource) =>
  isUserDataResource(resource)
    ? {
        userDataResources: Result.unwrapInvariant(
          UserDataResourceCollection.from([resource]),
          'one resource repeats no id',
        ),
      }
    : {
        masterDataResources: Result.unwrapInvariant(
          MasterDataResourceCollection.from([resource]),
          'one resource repeats no id',
        ),
      }
