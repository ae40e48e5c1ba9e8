import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import { ActionProgram, type CallInProgram, restoreStoredActionProgram } from '#core/model/bindings/action-program.ts'
import { localTypeIdsOf, mapBindingSources } from '#core/model/bindings/binding-references.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import { restoreRuntimeBinding, salvageBindings } from '#core/model/bindings/restore-binding.ts'
import { TransformCall, type TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { RestoreRejection, type SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type DomainTypeId, MasterDataResourceId, type PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import {
  ActionPropertyBindings,
  isSameScope,
  type ProgramScope,
  type ProgramSite,
  programScopesOf,
  type TransformMatcher,
} from './master-data/program-scopes.ts'
import { MasterDataResourceLinks } from './master-data/resource-links.ts'
import { MasterDataRowSelection } from './master-data/row-selection.ts'

/** Fills one model of the catalog with data that every player gets. */
export type MasterDataResource = {
  readonly id: MasterDataResourceId
  readonly location: KvxResourceLocation
  readonly parent: ParentRef
  /** The rows that it reads; without one it reads those of its nearest ancestor that has a mount. */
  readonly ownMountPath?: MountPath
  readonly declaredBindings: ValueBindingCollection<RuntimeValueBinding>
  readonly resourceLinks: MasterDataResourceLinks
  /** The action of a model that holds transaction actions. */
  readonly actionProgram?: ActionProgram
  readonly actionPropertyBindings: readonly ActionPropertyBindings[]
  readonly rowSelection?: MasterDataRowSelection
}

const FIELDS = [
  'id',
  'location',
  'parent',
  'ownMountPath',
  'declaredBindings',
  'actionProgram',
  'actionPropertyBindings',
  'rowSelection',
  'resourceLinks',
]

const snapshots = new WeakMap<MasterDataResource, object>()

export const MasterDataResource = {
  /** Where it holds programs, also the root that a model of transaction actions still lacks. */
  programScopes: (resource: MasterDataResource): readonly ProgramSite[] =>
    programScopesOf(
      resource,
      TransactionActionCategory.forTransactionModel(resource.location.service, resource.location.modelName) !==
        undefined,
    ),

  programAt: (resource: MasterDataResource, scope: ProgramScope): ActionProgram | undefined =>
    MasterDataResource.programScopes(resource).find((site) => isSameScope(site.scope, scope))?.program,

  /** The action properties that its groups fill, each once. */
  listAuthoredActionProperties: ({ actionPropertyBindings }: MasterDataResource): readonly KvxPropertyName[] => [
    ...new Set(
      actionPropertyBindings.flatMap(({ propertyName, program }) => (program === undefined ? [] : [propertyName])),
    ),
  ],

  /** The domain types of its package that it names, as often as it names them. */
  referencedTypeIds: (resource: MasterDataResource): readonly DomainTypeId[] => [
    ...(resource.ownMountPath?.kind === 'local' ? [resource.ownMountPath.typeId] : []),
    ...(resource.rowSelection?.kind === 'fkFanout' ? [resource.rowSelection.childDomainTypeId] : []),
    ...resource.declaredBindings.toArray().flatMap(localTypeIdsOf),
    ...programsOf(resource).flatMap(ActionProgram.localTypeIds),
  ],

  countTransformReferences: (resource: MasterDataResource, matches: TransformMatcher): number =>
    programsOf(resource)
      .flatMap(ActionProgram.transformInvocations)
      .flatMap((invocation) => TransformCall.callsDepthFirst(invocation))
      .filter(({ target }) => target.kind === 'selected' && matches(target.transformPackageId, target.transformId))
      .length,

  renamePackageId: (resource: MasterDataResource, oldId: PackageId, newId: PackageId): MasterDataResource =>
    withMembers(resource, {
      ownMountPath: resource.ownMountPath && MountPath.renamePackageId(resource.ownMountPath, oldId, newId),
      declaredBindings: resource.declaredBindings.renamePackageId(oldId, newId),
      resourceLinks: MasterDataResourceLinks.renamePackageId(resource.resourceLinks, oldId, newId),
      ...mapPrograms(resource, (program) => ActionProgram.renamePackageId(program, oldId, newId)),
    }),

  /** The resource with other calls of transforms in the place of those in its programs; only the root has no name. */
  mapCalls: (
    resource: MasterDataResource,
    map: (
      call: TransformInvocation,
      place: CallInProgram & { readonly propertyName: KvxPropertyName | undefined },
    ) => TransformInvocation,
  ): MasterDataResource =>
    withMembers(
      resource,
      mapPrograms(resource, (program, propertyName) =>
        ActionProgram.mapCalls(program, (call, place) => map(call, { ...place, propertyName })),
      ),
    ),

  /** The resource with other sources in the place of those that its bindings and programs read. */
  mapSources: (resource: MasterDataResource, map: (source: BindingSource) => BindingSource): MasterDataResource => {
    const bindings = resource.declaredBindings.toArray()
    const mapped = mapIfChanged(bindings, (binding) => mapBindingSources(binding, map))
    return withMembers(resource, {
      declaredBindings: mapped === bindings ? resource.declaredBindings : ValueBindingCollection.of(mapped),
      ...mapPrograms(resource, (program) => ActionProgram.mapSources(program, map)),
    })
  },

  /** Without what its bindings and programs read of a deleted type. The mount stays, so that people can see it is gone. */
  withClearedLocalTypeRefs: (resource: MasterDataResource, typeId: DomainTypeId): MasterDataResource =>
    withMembers(resource, {
      declaredBindings: resource.declaredBindings.withClearedLocalTypeRefs(typeId),
      ...mapPrograms(resource, (program) => ActionProgram.withClearedLocalTypeRefs(program, typeId)),
    }),

  /** The stored form, the same object for the same resource. */
  toSnapshotDto: (resource: MasterDataResource): object =>
    cachedCompute(snapshots, resource, () => {
      const { id, location, parent, ownMountPath, declaredBindings } = resource
      const { actionProgram, actionPropertyBindings, rowSelection } = resource
      const resourceLinks = MasterDataResourceLinks.toSnapshotDto(resource.resourceLinks)
      return {
        id,
        location,
        parent,
        ...(ownMountPath === undefined ? {} : { ownMountPath }),
        declaredBindings: declaredBindings.toArray(),
        ...(actionProgram === undefined ? {} : { actionProgram: ActionProgram.toSnapshotDto(actionProgram) }),
        ...(actionPropertyBindings.length === 0
          ? {}
          : { actionPropertyBindings: actionPropertyBindings.map(ActionPropertyBindings.toSnapshotDto) }),
        ...(rowSelection === undefined ? {} : { rowSelection }),
        ...(resourceLinks === undefined ? {} : { resourceLinks }),
      }
    }),

  /** Leaves bindings and ZUQ mounts out that cannot be restored, and tells them beside the resource. */
  restore(json: unknown): SalvagingResult<MasterDataResource> {
    const refusal = RestoreError.unlessClosedObject(json, 'master data resource', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const rejections: RestoreRejection[] = []
    const resource = Result.combine({
      id: () => RestoreError.parseAt(['id'], fields.id, MasterDataResourceId),
      location: () => RestoreError.at(['location'], KvxResourceLocation.restore(fields.location)),
      parent: () => RestoreError.at(['parent'], ParentRef.restore(fields.parent, MasterDataResourceId)),
      ownMountPath: () => RestoreError.optionalAt(['ownMountPath'], fields.ownMountPath, MountPath.restore),
      declaredBindings: () =>
        Result.map(
          salvageBindings(['declaredBindings'], fields.declaredBindings, restoreRuntimeBinding, rejections),
          (bindings) => ValueBindingCollection.of(bindings),
        ),
      actionProgram: () =>
        fields.actionProgram === undefined
          ? Result.success(undefined)
          : RestoreRejection.collectAt(['actionProgram'], restoreStoredActionProgram(fields.actionProgram), rejections),
      actionPropertyBindings: () =>
        RestoreRejection.traverseAt(
          ['actionPropertyBindings'],
          RestoreError.listOrNone(fields.actionPropertyBindings),
          ActionPropertyBindings.restore,
          rejections,
        ),
      rowSelection: () =>
        RestoreError.optionalAt(['rowSelection'], fields.rowSelection, MasterDataRowSelection.restore),
      resourceLinks: () =>
        RestoreRejection.collectAt(
          ['resourceLinks'],
          MasterDataResourceLinks.restore(fields.resourceLinks),
          rejections,
        ),
    })
    return resource.kind === 'failure' ? resource : { ...resource, rejections }
  },
}

const programsOf = ({ actionProgram, actionPropertyBindings }: MasterDataResource): readonly ActionProgram[] =>
  [actionProgram, ...actionPropertyBindings.map(({ program }) => program)].filter((program) => program !== undefined)

const mapPrograms = (
  { actionProgram, actionPropertyBindings }: MasterDataResource,
  mapper: (program: ActionProgram, propertyName?: KvxPropertyName) => ActionProgram,
) => ({
  actionProgram: actionProgram && mapper(actionProgram),
  actionPropertyBindings: mapIfChanged(actionPropertyBindings, (group) =>
    withMembers(group, { program: group.program && mapper(group.program, group.propertyName) }),
  ),
})
