/*
 * Turns the read views of a package's types into the short records that pickers show. A session is
 * bound to one project and one catalog; it asks its reader for the views of a package, maps each
 * to an option and keeps the finished list. Sessions, lists and options are cached by object
 * identity in weak maps, so repeated calls can hand out the same objects.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute, cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { type DomainTypeId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { DomainTypeReadView } from './read-view.ts'
import { type DomainTypeViewReader, toViewReader } from './view-reader.ts'

/** A type as pickers offer it. */
export type DomainTypeOption = {
  readonly id: DomainTypeId
  readonly name: DomainTypeName
  /** All that the type holds, in its order. */
  readonly availableProperties: readonly PropertyOption[]
}

export type PropertyOption = {
  readonly id: PropertyId
  readonly name: PropertyName
  readonly type: DomainPropertyType
  /** Holds the id of a row. */
  readonly isIdentity: boolean
}

const sessions = new WeakMap<Project, WeakMap<Catalog, DomainTypeOptionSession>>()
/**
 * Shared by all sessions: where two of them get the same view object, they also hand out the same
 * option object.
 */
const optionsOfViews = new WeakMap<DomainTypeReadView, DomainTypeOption>()

/** What pickers of types and properties offer in one revision of a project. */
export class DomainTypeOptionSession {
  readonly #project: Project
  readonly #reader: DomainTypeViewReader
  readonly #lists = new WeakMap<Package, readonly DomainTypeOption[]>()

  private constructor(project: Project, catalog: Catalog) {
    this.#project = project
    this.#reader = toViewReader(projectSnapshotReaderFor(project, catalog))
  }

  /** The same session for the same project and catalog. */
  static forProject(project: Project, catalog: Catalog): DomainTypeOptionSession {
    return cachedComputeWeakPair(sessions, project, catalog, () => new DomainTypeOptionSession(project, catalog))
  }

  /** In the order of the package, which must be the project's own object. */
  list(pkg: Package): readonly DomainTypeOption[] {
    // Compares objects, not ids: a package of the same id from another revision is refused, since
    // its list would be built from views of this session's project.
    if (this.#project.getPackage(pkg.id) !== pkg) {
      return invariantViolation(
        `DomainType option session requires the exact Package object owned by its Project: ${pkg.id}`,
      )
    }
    return cachedCompute(this.#lists, pkg, () => {
      const views = this.#reader.getViews(pkg)
      return Array.from(pkg.domainTypes.keys(), (id) => {
        // The keys of the package set the order, whatever order the map of views has; a type
        // without a view breaks an invariant and is not silently left out.
        const view = views.get(id) ?? invariantViolation(`The type ${id} of the package ${pkg.id} has no read view`)
        return cachedCompute(optionsOfViews, view, optionOf)
      })
    })
  }
}

/**
 * Takes the held properties, not the effective ones, so those that are replaced or whose name is
 * taken appear too.
 */
const optionOf = ({ id, name, heldProperties }: DomainTypeReadView): DomainTypeOption => ({
  id,
  name,
  availableProperties: heldProperties.map(({ property }) => ({
    id: property.id,
    name: property.name,
    type: property.type,
    isIdentity: property.id === RESERVED_ID,
  })),
})
