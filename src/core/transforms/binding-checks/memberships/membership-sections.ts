/*
 * Finds the resources below a root whose rows a player's list can name. For each resource visited,
 * the catalog and the resource's bindings give its lists, the children are sorted into them by
 * array property, and listable direct children become sections of their own. The walk continues
 * only from resources placed in a section, so what lies below an omitted one is not reached, save
 * for array children lifted out of a conditional intermediate. The first failure to resolve the
 * lists ends the walk.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { formatModel } from '#core/catalog/catalog-queries.ts'
import type { ArraySection } from '#core/catalog/models/child-resolution.ts'
import type { ConditionalIntermediateEntry } from '#core/catalog/models/conditional-children.ts'
import type { BoundMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { offeredChildren } from '#core/rows/binding-analysis/offered-children.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxModelName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'

type ChildrenByArray = ReadonlyMap<KvxPropertyName, readonly BoundMasterDataResource[]>

/** Resources below one resource whose rows a player's list can name. */
type MembershipSection = {
  /**
   * The prefix 'array:' or 'direct:' keeps a list and a model of the same name apart.
   */
  readonly key: string
  /** The list that holds them, or the model of direct children. */
  readonly catalogMemberName: KvxPropertyName | KvxModelName
  readonly resources: readonly BoundMasterDataResource[]
}

/** The lists that a resource has as its bindings decide about them, with the resources in each. */
function resolveNormalizedArraySections(
  catalog: Catalog,
  resource: BoundMasterDataResource,
): Result<
  { readonly sections: readonly ArraySection[]; readonly childrenByArrayProperty: ChildrenByArray },
  NotFoundError
> {
  return Result.map(
    offeredChildren(resource.resource, catalog).strict(),
    ({ arraySections: sections, conditionalEntries }) => ({
      sections,
      childrenByArrayProperty: groupDomainChildrenByArrayProperty(resource.children, conditionalEntries),
    }),
  )
}

/** Children inside an object that the parent may lack count as if their list were the parent's own. */
function groupDomainChildrenByArrayProperty(
  children: readonly BoundMasterDataResource[],
  conditionalEntries: readonly ConditionalIntermediateEntry[],
): ChildrenByArray {
  const intermediate = new Set(conditionalEntries.map(({ intermediatePropertyName }) => intermediatePropertyName))
  const isIntermediate = (child: BoundMasterDataResource): boolean => {
    const arrayProperty = arrayPropertyOf(child)
    return arrayProperty !== undefined && intermediate.has(arrayProperty)
  }
  // Lifting goes one level deep and drops the holder itself. With child A in 'items' and holder H
  // in the intermediate 'box', where H has a child C in 'items', the result is items → [A, C], own
  // children first.
  const placed = [
    ...children.filter((child) => !isIntermediate(child)),
    ...children.filter(isIntermediate).flatMap((holder) => holder.children),
  ].flatMap((child) => {
    const arrayProperty = arrayPropertyOf(child)
    // Children that are not array elements get no group here; the caller picks direct children up
    // separately.
    return arrayProperty === undefined ? [] : [{ arrayProperty, child }]
  })
  const groups = Map.groupBy(placed, ({ arrayProperty }) => arrayProperty)
  return new Map(Array.from(groups, ([arrayProperty, group]) => [arrayProperty, group.map(({ child }) => child)]))
}

const arrayPropertyOf = ({ resource: { parent } }: BoundMasterDataResource): KvxPropertyName | undefined =>
  parent.kind === 'arrayElement' ? parent.arrayProperty : undefined

/** Actions are no rows that a list could name. */
const eligibleMembershipChildGroups = (
  catalog: Catalog,
  resource: BoundMasterDataResource,
): Result<readonly MembershipSection[], NotFoundError> =>
  Result.map(resolveNormalizedArraySections(catalog, resource), ({ sections, childrenByArrayProperty }) => {
    // A location without a model in the catalog passes this test, since undefined is not true.
    // Direct children must also be listable, which such a location cannot show.
    const isEligible = ({ location }: BoundMasterDataResource): boolean =>
      catalog.getModelFor(location)?.isTransactionValueModel !== true
    // The offered lists lead, not the children: a list without children yields an empty section,
    // and children whose list is not offered are left out.
    const ofArrays = sections.map(({ arrayProperty }) => ({
      key: `array:${arrayProperty}`,
      catalogMemberName: arrayProperty,
      resources: (childrenByArrayProperty.get(arrayProperty) ?? []).filter(isEligible),
    }))
    const direct = resource.children.filter(
      (child) =>
        child.resource.parent.kind === 'direct' &&
        isEligible(child) &&
        catalog.getModelFor(child.location)?.listable === true,
    )
    const ofDirectChildren = direct.map((child) => {
      const { service, modelName } = child.location
      return { key: `direct:${formatModel(service, modelName)}`, catalogMemberName: modelName, resources: [child] }
    })
    return [...ofArrays, ...ofDirectChildren]
  })

/** All resources below the root whose rows a player's list can name, each once. */
export function eligibleMembershipDescendants(
  catalog: Catalog,
  root: BoundMasterDataResource,
): Result<readonly BoundMasterDataResource[], NotFoundError> {
  // The root counts as visited from the start, so it is not expanded twice, and is taken out again
  // before returning. Resources are told apart by object identity, not by id.
  const visited = new Set([root])
  const open = [root]
  // The newest find is expanded first, while the result keeps the order of discovery. If the root
  // has A and B, each with children, the result is A, B, B's children, then A's children.
  for (let resource = open.pop(); resource !== undefined; resource = open.pop()) {
    const sections = eligibleMembershipChildGroups(catalog, resource)
    // What was found so far is discarded, so a caller gets either the full set or the error.
    if (sections.kind === 'failure') return sections
    for (const child of sections.value.flatMap(({ resources }) => resources)) {
      if (visited.has(child)) continue
      visited.add(child)
      open.push(child)
    }
  }
  visited.delete(root)
  return Result.success([...visited])
}
