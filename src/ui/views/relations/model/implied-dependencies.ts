import type { FactEdge } from './fact-graph.ts'

/**
 * Dependencies that follow from others, as pairs of source and target. Without them each package still leads to all
 * that it led to before, also inside a circle.
 */
export function impliedDependencies(edges: readonly Pick<FactEdge, 'source' | 'target'>[]): ReadonlySet<string> {
  const targets = new Map(
    [...Map.groupBy(edges, ({ source }) => source)].map(([source, own]) => [
      source,
      new Set(own.map(({ target }) => target)),
    ]),
  )
  const implied = new Set<string>()
  for (const { source, target } of edges) {
    const direct = targets.get(source)
    direct?.delete(target)
    if (reaches(targets, source, target)) implied.add(JSON.stringify([source, target]))
    else direct?.add(target)
  }
  return implied
}

function reaches(targets: ReadonlyMap<string, ReadonlySet<string>>, from: string, to: string): boolean {
  const seen = new Set([from])
  for (const at of seen) {
    for (const next of targets.get(at) ?? []) {
      if (next === to) return true
      seen.add(next)
    }
  }
  return false
}
