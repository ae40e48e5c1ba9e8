/*
 * Reports values stored in rows that nothing will read, as warnings for one package about rows
 * that may stand in any package of the project. The types to look at are gathered first; then each
 * package with rows of such a type is checked for values of properties that the type lacks and for
 * faults inside inline lists. The findings per package and type are cached apart from the warning
 * around them, because the warning names the type from the viewpoint of the asking package.
 */
import { rowReadPlanOf } from '#core/deploy/rows/mapping/row-read-plan.ts'
import { warningTypeRefForCriteria } from '#core/deploy/rows/type-references.ts'
import { absentPropertyValuesOf } from '#core/deploy/rows/views/absent-property-values.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { aggregationCallsOf } from '#core/rows/binding-access/aggregating-resources.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { masterDataPropertyReads } from '#core/transforms/resource-facts/property-usages.ts'
import { cachedComputeWeakChain, entryOf, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** Values in the rows that a package reads which nobody will read: their authors mean something that is not sent. */
export function collectUnreadValues({
  project,
  pkg,
  bound,
}: Pick<PackageReadScope, 'project' | 'pkg' | 'bound'>): readonly DeployTemplateWarning[] {
  // Aggregated types are added because rows that are merely summed up or counted may lie outside
  // the read plan.
  const typeKeys = new Set([...rowReadPlanOf(bound).typeKeys, ...calculatedTypesOf({ project, pkg })])
  return Array.from(project).flatMap((holder) =>
    typesWithRows(holder)
      .filter((type) => typeKeys.has(PackageTypeKey.toKeyString(type)))
      .flatMap((type) => {
        const domainType = warningTypeRefForCriteria({ canonicalType: type }, pkg, project)
        return unreadValuesOf(project, holder, type).map(
          (unread): DeployTemplateWarning => ({
            kind: 'storedValueUnread',
            packageId: holder.id,
            domainType,
            rowType: type,
            ...unread,
          }),
        )
      }),
  )
}

/** The types whose rows expressions of the package sum up or count. */
const calculatedTypesOf = ({ pkg, project }: Pick<PackageReadScope, 'project' | 'pkg'>): readonly string[] =>
  Array.from(pkg.masterDataResources)
    .flatMap(aggregationCallsOf)
    .flatMap(({ selector }) => {
      if (selector === undefined) return []
      // A mounted selector names its type through the host of its mount. If that gives no local
      // type id, or the id does not resolve in the package, the call adds nothing.
      const typeId = selector.kind === 'ordinary' ? selector.typeId : MountPath.localTypeId(selector.mount.host)
      const type = typeId && project.typeIndex.resolvedTypeInPackage(pkg, typeId)?.canonicalType
      return type === undefined ? [] : [PackageTypeKey.toKeyString(type)]
    })

const typesWithRows = ({ authoredInstances, overlayInstances }: Package): readonly PackageTypeKey[] =>
  PackageTypeKey.distinct([...authoredInstances.types, ...overlayInstances.types])

type UnreadValue = Pick<DeployTemplateWarning<'storedValueUnread'>, 'path' | 'reason' | 'rowIds'>

const unreadInRows = new WeakChainCache<readonly UnreadValue[]>()

/** Follows from the structure of the project and the rows of the type, of which others decide what is sent. */
const unreadValuesOf = (project: Project, pkg: Package, type: PackageTypeKey): readonly UnreadValue[] => {
  // The package's own rows join the composed ones in the cache key because the findings name their
  // row ids. Another object in any of the four places computes the findings anew.
  const own = [pkg.authoredInstances, pkg.overlayInstances].map((rows) => rows.getByType(type))
  const inputs = [project.structure, composeProjectRows(project, type), ...own]
  return cachedComputeWeakChain(unreadInRows, inputs, `${pkg.id}/${PackageTypeKey.toKeyString(type)}`, () => [
    ...valuesOfAbsentProperties(project, pkg, type),
    ...unreadElementValues(project, pkg, type),
  ])
}

type StoredRow = readonly [id: DomainTypeInstanceId, values: ReadonlyMap<PropertyId, StaticValue>]

/** The package's own rows, then its changes of others. */
const rowsOf = ({ authoredInstances, overlayInstances }: Package, type: PackageTypeKey): readonly StoredRow[] => [
  ...Array.from(authoredInstances.getByType(type), ({ id, values }): StoredRow => [id, values]),
  ...Array.from(
    overlayInstances.getByType(type),
    ({ sourceInstanceId, overrides }): StoredRow => [sourceInstanceId, overrides],
  ),
]

function valuesOfAbsentProperties(project: Project, pkg: Package, type: PackageTypeKey): readonly UnreadValue[] {
  const found = absentPropertyValuesOf({ project, pkg }, type)
  // An unresolved source gives no verdict on which properties are absent, so nothing is reported
  // rather than everything.
  if (found.kind === 'sourceUnresolved' || found.removableProperties.length === 0) return []
  const rows = rowsOf(pkg, type)
  // Absent properties that are not removable are passed over. `has` counts a stored null as well,
  // since the key is there.
  return found.properties.flatMap(({ propertyId, propertyName }): readonly UnreadValue[] =>
    found.removableProperties.includes(propertyId)
      ? [
          {
            reason: 'propertyMissing',
            path: [propertyName ?? propertyId],
            rowIds: rows.flatMap(([id, values]) => (values.has(propertyId) ? [id] : [])),
          },
        ]
      : [],
  )
}

/** Of lists that master data reads: what stands in the place of one, and members that their elements should not have. */
function unreadElementValues(project: Project, pkg: Package, type: PackageTypeKey): readonly UnreadValue[] {
  const resolution = InstanceTypeResolution.resolve({ project, rowPackage: pkg, type })
  if (resolution.kind !== 'resolved') return []
  const { ordered } = resolution.context.snapshot.resolved.effectiveProperties
  const lists = ordered.filter((property) => elementSchemaOf(property.type) !== undefined)
  if (lists.length === 0) return []
  const rows = rowsOf(pkg, type)
  const isRead = masterDataPropertyReads(project, type, [...project])
  return lists.flatMap((list) => {
    // Groups equal faults of one list by reason and path, so that one finding carries the ids of
    // the rows it occurs in.
    const found = new Map<string, UnreadValue & { readonly rowIds: DomainTypeInstanceId[] }>()
    for (const [id, values] of rows) {
      for (const { reason, path } of faultsInList(list, values.get(list.id), [list.name])) {
        const { rowIds } = entryOf(found, `${reason} ${path.join('.')}`, () => ({ reason, path, rowIds: [] }))
        // Rows are visited one after another, so comparing with the last id is enough: a row with
        // two elements that both hold an unknown `old` gives one id, not two.
        if (rowIds.at(-1) !== id) rowIds.push(id)
      }
    }
    // Whether master data reads the list is asked only once faults were found, which spares the
    // question for lists in order.
    return found.size > 0 && isRead(list) ? [...found.values()] : []
  })
}

type ListFault = Omit<UnreadValue, 'rowIds'>

function faultsInList(
  { type }: DomainTypeProperty,
  value: StaticValue | undefined,
  path: UnreadValue['path'],
): readonly ListFault[] {
  // This also ends the recursion: a member whose type has no element schema gives no faults. A
  // missing or null list is not a fault either.
  const schema = elementSchemaOf(type)
  if (schema === undefined || value === undefined || value === null) return []
  if (!isStaticList(value)) return [{ reason: 'notAList', path }]
  const { byId } = InlineElementSchema.effectiveProperties(schema)
  // Widens the keys to plain strings, since stored member names are looked up as they stand and
  // need not be property ids.
  const members = new Map<string, DomainTypeProperty>(byId)
  // An element that is not an object counts as one without members and yields nothing here.
  return value.flatMap((element) =>
    Object.entries(isStaticObject(element) ? element : {}).flatMap(([name, member]) => {
      const property = members.get(name)
      // Nested lists extend the path: an unknown `x` in list `Items` inside list `Rewards` gets
      // `['Rewards', 'Items', 'x']`. Known properties go in by name, unknown members by their
      // stored key.
      return property === undefined
        ? [{ reason: 'propertyMissing' as const, path: [...path, name] }]
        : faultsInList(property, member, [...path, property.name])
    }),
  )
}
