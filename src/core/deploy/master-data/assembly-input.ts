import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** All from which the master data of a root is written. */
export type AssemblyInput = {
  readonly scope: BuildScope
  /** The service of the root. */
  readonly targetService: KvxServiceName
  /** The root and all below it. */
  readonly resources: MasterDataResourceCollection
  readonly expandedBindings: ReadonlyMap<MasterDataResourceId, ExpandedBindings>
  /** The namespace, whose direct children are the top of the master data; absent when the root itself is. */
  readonly topLevelParentId?: MasterDataResourceId
  readonly instanceResolver: DeployInstanceResolver
  /** Of every resource that reads rows, its own or those of an ancestor. */
  readonly effectiveMountPaths: ReadonlyMap<MasterDataResourceId, MountPath>
}
