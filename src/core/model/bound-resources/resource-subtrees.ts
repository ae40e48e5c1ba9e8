/**
 * The resources with all below them, depth first. Each comes once, also when parents form a circle. What `enters`
 * refuses is left out with all below it.
 */
export function subtreesOf<Resource>(
  roots: readonly Resource[],
  childrenOf: (resource: Resource) => readonly Resource[],
  enters: (resource: Resource) => boolean = () => true,
): ReadonlySet<Resource> {
  const taken = new Set<Resource>()
  const pending = roots.toReversed()
  for (let next = pending.pop(); next !== undefined; next = pending.pop()) {
    if (taken.has(next) || !enters(next)) continue
    taken.add(next)
    pending.push(...childrenOf(next).toReversed())
  }
  return taken
}
