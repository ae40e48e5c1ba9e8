/*
 * Gathers what the sections of the user data page work from: the draft, the package revision and
 * catalog it is judged by, and the rows and fields derived from them. Rows and fields are kept
 * between renders as long as their inputs stay the same, whereas `question` is built at each
 * render and carries the current draft. `edit` is the one of the draft, passed on unchanged.
 */
import { useMemo } from 'react'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { type PlayerField, playerFields } from '#core/editing/resources/user-data/player-fields.ts'
import { type PlayerRows, playerRowsOf } from '#core/editing/resources/user-data/player-rows.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { MembershipQuestion } from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** What the sections of the page share. */
export type PlayerEditing = {
  readonly isEditable: boolean
  /** With the resource as the draft has it. */
  readonly question: MembershipQuestion
  /** Absent when the backend has it no more. */
  readonly model: ModelCatalog | undefined
  readonly rows: PlayerRows | undefined
  readonly fields: readonly PlayerField[]
  readonly edit: (change: (shown: UserDataResource) => UserDataResource) => void
  /** As in "Item.owned". */
  readonly propertyText: (id: PropertyId) => string
  readonly optionsOf: (properties: readonly DomainTypeProperty[]) => readonly SearchableOption[]
}

export function usePlayerEditing({
  resource,
  edit,
}: Pick<ResourceDraft<UserDataResource, object>, 'resource' | 'edit'>): PlayerEditing {
  const t = useTranslate()
  const { project, pkg, isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const model = catalog.getModelFor(resource.location)
  // These four stand in for the whole resource in the dependencies below, so an edit of bindings
  // alone does not derive rows and fields again. If `playerRowsOf` or `playerFields` comes to
  // depend on another part of the resource, that part must be added, or the sections go on showing
  // outdated fields.
  const { linkedMasterResourceId, ownMountPath, existencePropertyId, parent } = resource
  // biome-ignore lint/correctness/useExhaustiveDependencies: neither rows nor bindings have a say in what fits
  const offered = useMemo(() => {
    const bound = requirePackageRevision(project, pkg)
    const rows = playerRowsOf(resource, bound)
    // Without a model there are no fields, but the rows are derived all the same.
    return { rows, fields: model === undefined ? [] : playerFields({ bound, catalog, resource }, model) }
  }, [project.structure, pkg.id, catalog, model, linkedMasterResourceId, ownMountPath, existencePropertyId, parent])
  const { rows } = offered
  return {
    ...offered,
    isEditable,
    question: { bound: requirePackageRevision(project, pkg), catalog, resource },
    model,
    edit,
    propertyText: (id) => {
      // Stays undefined without rows as well as for an unknown id, so the type name is at hand
      // whenever the second text is used.
      const property = rows && mountedSiteEffectiveProperties(rows.site).byId.get(id)
      return property === undefined ? formatUnresolvedId(t, id) : `${rows?.typeName}.${property.name}`
    },
    // Puts the name of the row type before each property without looking the property up, so it
    // suits only properties of that type.
    optionsOf: (properties) => properties.map(({ id, name }) => ({ value: id, label: `${rows?.typeName}.${name}` })),
  }
}
