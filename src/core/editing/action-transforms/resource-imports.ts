import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'

/** A resource that a transform can name. */
export type ResourceOption = {
  /** Key of the reference to it. */
  readonly id: string
  readonly pkg: Package
  readonly resource: MasterDataResource
  /** The model's own keys, which outputs can send. */
  readonly keys: readonly ModelKey[]
}

/** The resources of the package, and those of all packages that it builds on. */
export function resourceOptionsOf(
  project: Project,
  pkg: Package,
  catalog: Catalog,
): { readonly local: readonly ResourceOption[]; readonly ofDependencies: readonly ResourceOption[] } {
  const optionsOf = (holder: Package): readonly ResourceOption[] =>
    holder.masterDataResources.toArray().map((resource) => ({
      id:
        holder === pkg
          ? ResourceRef.toKey(ResourceRef.local('masterData', resource.id))
          : ExternalResourceRef.masterDataKey(holder.id, resource.id),
      pkg: holder,
      resource,
      keys: catalog.getModelFor(resource.location)?.keys ?? [],
    }))
  const others = project.dependencyGraph.getDependencyClosurePackages(pkg).filter(({ id }) => id !== pkg.id)
  return { local: optionsOf(pkg), ofDependencies: others.flatMap(optionsOf) }
}

type Imports = {
  readonly importedResourceRefs: readonly ResourceRef[]
  readonly localResources: readonly ResourceOption[]
  readonly dependencyResourceOptions: readonly ResourceOption[]
}

/** The resources of other packages that a transform may name, beside all of its own. */
export class TransformResourceImports {
  /** Each once. */
  readonly importedResourceRefs: readonly ResourceRef[]
  readonly importedKeys: readonly string[]
  /** What outputs can take keys from. */
  readonly mountableResourceOptions: readonly ResourceOption[]
  readonly availableImportOptions: readonly ResourceOption[]
  readonly #options: ReadonlyMap<string, ResourceOption>

  constructor({ importedResourceRefs, localResources, dependencyResourceOptions }: Imports) {
    const byKey = new Map<string, ResourceRef>()
    for (const ref of importedResourceRefs) {
      const key = ResourceRef.toKey(ref)
      if (!byKey.has(key)) byKey.set(key, ref)
    }
    this.#options = new Map([...localResources, ...dependencyResourceOptions].map((option) => [option.id, option]))
    this.importedResourceRefs = [...byKey.values()]
    this.importedKeys = [...byKey.keys()]
    const imported = dependencyResourceOptions.filter(({ id }) => byKey.has(id))
    this.mountableResourceOptions = [...localResources, ...imported].filter(({ keys }) => keys.length > 0)
    this.availableImportOptions = dependencyResourceOptions.filter(({ id }) => !byKey.has(id))
  }

  exportedResource(id: string): ResourceOption | undefined {
    return this.#options.get(id)
  }

  /** Nothing when there is no such resource to add. */
  addImport(id: string): readonly ResourceRef[] | undefined {
    const ref = this.availableImportOptions.some((option) => option.id === id) ? ResourceRef.fromKey(id) : undefined
    return ref && [...this.importedResourceRefs, ref]
  }

  removeImport(key: string): readonly ResourceRef[] {
    return this.importedResourceRefs.filter((ref) => ResourceRef.toKey(ref) !== key)
  }
}
