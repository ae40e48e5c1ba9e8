/*
 * Works out under which master data root each user data resource falls. A link to master data, on
 * the resource or the nearest ancestor that has a usable one, comes first; failing that, the sole
 * root of a service in the chain of ancestors decides. Answers are kept per resource while the
 * loop runs, so a later resource stops climbing at an ancestor that is already settled. Only real
 * roots reach the returned map; the other answers serve the walk alone.
 */
import { ancestorsOf, selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { PackageStructure } from './package.ts'

/**
 * `none` can still give way to a root further down, through a service with one root; `cycle`
 * cannot.
 */
type RootAnswer =
  | { readonly kind: 'root'; readonly id: MasterDataResourceId }
  | { readonly kind: 'none' }
  /** The ancestors form a circle; nothing below it has a root either. */
  | { readonly kind: 'cycle' }

const NO_ROOT: RootAnswer = { kind: 'none' }

/**
 * The master data resource at the root of the tree that each user data resource belongs to, for those that have one.
 * With `rootMasterIds` no other resources count as roots.
 */
export function resolveAllUserDataRoots(
  { masterDataResources, userDataResources }: PackageStructure,
  rootMasterIds?: ReadonlySet<MasterDataResourceId>,
): ReadonlyMap<UserDataResourceId, MasterDataResourceId> {
  const isRoot = ({ id, parent }: MasterDataResource) => parent.kind === 'root' && (rootMasterIds?.has(id) ?? true)
  const soleRoots = soleRootByService(masterDataResources.toArray().filter(isRoot))
  const linkedRoots = new Map<MasterDataResourceId, RootAnswer>()
  const answers = new Map<UserDataResourceId, RootAnswer>()

  // A link to an absent resource, or to one with no permitted root at or above it, counts as no
  // link, so the walk goes on upwards.
  const linkedRootOf = ({ linkedMasterResourceId }: UserDataResource): RootAnswer | undefined => {
    const linked = linkedMasterResourceId && masterDataResources.get(linkedMasterResourceId)
    if (!linked) return undefined
    const answer = cachedCompute(linkedRoots, linked.id, (): RootAnswer => {
      const root = selfAndAncestors(masterDataResources, linked).find(isRoot)
      return root === undefined ? NO_ROOT : { kind: 'root', id: root.id }
    })
    return answer.kind === 'root' ? answer : undefined
  }

  for (const resource of userDataResources) {
    const { ancestors, end } = ancestorsOf(userDataResources, resource)
    // The answer for when the walk finds nothing. In a circle, a link on one of the members still
    // replaces it.
    let answer: RootAnswer = end.kind === 'cycle' ? { kind: 'cycle' } : NO_ROOT
    const pending: UserDataResource[] = []
    // Climbs to the first member that has an answer or a usable link; those passed on the way wait
    // in `pending`.
    for (const member of [resource, ...ancestors]) {
      const settled = answers.get(member.id) ?? linkedRootOf(member)
      if (settled !== undefined) {
        answer = settled
        break
      }
      pending.push(member)
    }
    // Goes from the top down, so the highest waiting member whose service has a sole root settles
    // those beneath it too. With `c` under `b` under `a`, and a sole root just for the service of
    // `b`, `a` gets none while `b` and `c` share that root.
    for (const { id, location } of pending.reverse()) {
      if (answer.kind === 'none') answer = soleRoots.get(location.service) ?? NO_ROOT
      answers.set(id, answer)
    }
    // Needed when the resource's own link settled it at once: nothing was pending then, so the
    // loop above stored nothing.
    if (!answers.has(resource.id)) answers.set(resource.id, answer)
  }
  return new Map(Array.from(answers).flatMap(([id, answer]) => (answer.kind === 'root' ? [[id, answer.id]] : [])))
}

/** Services with several roots tell nothing about where a resource belongs. */
function soleRootByService(roots: readonly MasterDataResource[]): ReadonlyMap<KvxServiceName, RootAnswer> {
  const byService = Map.groupBy(roots, ({ location }) => location.service)
  return new Map(
    Array.from(byService).flatMap(([service, [root, ...others]]) =>
      root === undefined || others.length > 0 ? [] : [[service, { kind: 'root', id: root.id }]],
    ),
  )
}
