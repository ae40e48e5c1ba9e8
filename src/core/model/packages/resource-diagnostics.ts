/*
 * Finds faults in the resources of a package in two steps. The first reads only the structure and
 * gives errors that name a resource but no package, so its result stays valid when rows are
 * edited. The second takes one such error and adds the id of the package and a severity. The code
 * of an error decides which further fields it has, and both steps rely on that to narrow the type.
 */
import type { ResourceId } from '#core/model/references/parent-ref.ts'
import { ResourceRef, type ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import {
  collectOwnedOccurrences,
  type OwnedStructureOccurrence,
} from '#core/model/resources/master-data/resource-structure.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import {
  type ActionListAuthoredTwice,
  diagnoseHierarchy,
  type HierarchyDiagnosis,
} from '#core/model/resources/resource-hierarchy.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { PackageStructure } from './package.ts'

/**
 * Reported once for each parameter name, however often the name repeats.
 */
type DuplicateKeyProjection = { readonly code: 'duplicateKeyProjection'; readonly parameterName: KvxPropertyName }

type AuthoredTwice = { readonly code: 'actionListAuthoredTwice'; readonly source: ActionListAuthoredTwice }

/** A fault in the resources of a package, with the resource that it concerns. */
type PackageResourceError = ResourceRefTarget &
  (
    | { readonly code: 'hierarchyCycle' | 'hierarchyOrphanParent' | 'danglingUserDataMasterLink' }
    | {
        /**
         * Here the resource of the error is the parent, and resourceIds are the children that
         * claim the same element of its array.
         */
        readonly code: 'hierarchyArrayElementIndexCollision'
        readonly arrayProperty: KvxPropertyName
        readonly index: number
        readonly resourceIds: readonly MasterDataResourceId[]
      }
    | AuthoredTwice
    | DuplicateKeyProjection
    | { readonly code: 'resourceStructure'; readonly occurrence: OwnedStructureOccurrence }
  )

export type PackageResourceDiagnostic = {
  /**
   * For a fault of the code resourceStructure, an error is one that blocks saving.
   */
  readonly severity: 'error' | 'warning'
  readonly anchor: { readonly packageId: PackageId } & ResourceRefTarget
} & (
  | { readonly code: 'hierarchyCycle' | 'hierarchyOrphanParent' | 'danglingUserDataMasterLink' }
  | {
      readonly code: 'hierarchyArrayElementIndexCollision'
      readonly arrayProperty: KvxPropertyName
      readonly index: number
      /** Keys of the resources that share the element. */
      readonly childResources: readonly string[]
    }
  | AuthoredTwice
  | DuplicateKeyProjection
  | { readonly code: 'resourceStructure'; readonly source: OwnedStructureOccurrence }
)

/**
 * The order of the parts is the order in which faults are listed: hierarchy of master data,
 * hierarchy of user data, dangling links, repeated key projections, then the structure of single
 * master resources. One resource can appear several times, as when it lacks both its parent and
 * its linked master resource. A user data resource without a link is no fault; only a link to an
 * id that this package's master data does not hold is one. Passing a whole package is refused by
 * the type, which keeps rows out of the result.
 */
export const collectPackageResourceStructuralErrors = ({
  masterDataResources,
  userDataResources,
}: PackageStructure): readonly PackageResourceError[] => [
  ...collectMasterDataHierarchyErrors(masterDataResources),
  ...hierarchyErrors(diagnoseHierarchy(userDataResources), userData),
  ...userDataResources
    .toArray()
    .filter(({ linkedMasterResourceId: id }) => id !== undefined && !masterDataResources.has(id))
    .map(({ id }) => ({ ...userData(id), code: 'danglingUserDataMasterLink' as const })),
  ...userDataResources.toArray().flatMap(({ id, projectionBindings }) =>
    Array.from(projectionBindings.duplicateParameterCounts('keyProjection').keys(), (parameterName) => ({
      ...userData(id),
      code: 'duplicateKeyProjection' as const,
      parameterName,
    })),
  ),
  ...masterDataResources.toArray().flatMap((resource) =>
    collectOwnedOccurrences(resource).map((occurrence) => ({
      ...masterData(resource.id),
      code: 'resourceStructure' as const,
      occurrence,
    })),
  ),
]

function collectMasterDataHierarchyErrors(collection: MasterDataResourceCollection): readonly PackageResourceError[] {
  // Computed once and read twice below, for cycles and orphans and then for collisions.
  const diagnosis = diagnoseHierarchy(collection)
  // In a collision parentId is taken out and becomes the resource of the error, while the array
  // property, the index and the ids of the children are copied over. Conflicts between action
  // lists are also anchored to the parent but come from the collection, not from the diagnosis.
  return [
    ...hierarchyErrors(diagnosis, masterData),
    ...diagnosis.arrayElementIndexCollisions.map(({ parentId, ...collision }) => ({
      ...masterData(parentId),
      code: 'hierarchyArrayElementIndexCollision' as const,
      ...collision,
    })),
    ...collection.collectActionListAuthoringConflicts().map((source) => ({
      ...masterData(source.parentId),
      code: 'actionListAuthoredTwice' as const,
      source,
    })),
  ]
}

/**
 * The const assertion keeps the kind as a literal type; as a plain string it could not tell the
 * two sorts of target apart.
 */
const masterData = (resourceId: MasterDataResourceId) => ({ resourceKind: 'masterData', resourceId }) as const
const userData = (resourceId: UserDataResourceId) => ({ resourceKind: 'userData', resourceId }) as const

/**
 * Serves both kinds of resource: targetOf supplies the kind, which the diagnosis does not carry.
 * Cycles come before orphans.
 */
const hierarchyErrors = <Id extends ResourceId>(
  { cycleEdges, orphanParents }: HierarchyDiagnosis<Id>,
  targetOf: (id: Id) => ResourceRefTarget,
): readonly PackageResourceError[] => [
  ...cycleEdges.map(({ resourceId }) => ({ ...targetOf(resourceId), code: 'hierarchyCycle' as const })),
  ...orphanParents.map(({ resourceId }) => ({ ...targetOf(resourceId), code: 'hierarchyOrphanParent' as const })),
]

/**
 * Needs nothing but the id, so a package or its structure will do. It must be the package in which
 * the error was found, since the error holds nothing to check this against.
 */
export function packageResourceDiagnostic(
  { id: packageId }: { readonly id: PackageId },
  error: PackageResourceError,
): PackageResourceDiagnostic {
  // Builds the target anew so that the anchor has just the kind and the id, without the other
  // fields of the error. The two branches let the compiler pair each id with its kind.
  const target = error.resourceKind === 'masterData' ? masterData(error.resourceId) : userData(error.resourceId)
  const anchor = { packageId, ...target }
  const { code } = error
  switch (code) {
    case 'hierarchyCycle':
      return { code, severity: 'error', anchor }
    // Both faults are references to a resource that was not found, and both are warnings.
    case 'hierarchyOrphanParent':
    case 'danglingUserDataMasterLink':
      return { code, severity: 'warning', anchor }
    case 'duplicateKeyProjection':
      return { code, severity: 'error', anchor, parameterName: error.parameterName }
    case 'hierarchyArrayElementIndexCollision': {
      const { arrayProperty, index, resourceIds } = error
      // Ids become keys that also tell the kind: "md_a" turns into "local:masterData:md_a".
      const childResources = resourceIds.map((id) => ResourceRef.toKey(ResourceRef.local('masterData', id)))
      return { code, severity: 'error', anchor, arrayProperty, index, childResources }
    }
    case 'actionListAuthoredTwice':
      return { code, severity: 'error', anchor, source: error.source }
    case 'resourceStructure': {
      const { occurrence } = error
      // The one code without a fixed severity: the same resource can have one occurrence that
      // blocks saving and another that does not.
      const severity = ResourceStructuralError.blocksSave(occurrence.error) ? 'error' : 'warning'
      return { code, severity, anchor, source: occurrence }
    }
    default:
      // A new code without a case above stops the compiler here, because code is then no longer of
      // type never.
      return assertNever(code)
  }
}
