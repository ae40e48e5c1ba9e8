/*
 * Checks on random projects that three ways of judging a resource and its ancestor agree.
 * `ancestorRowRule` is asked about each pair; a `reference` must then turn up among the collected
 * mount references, and a shared source or element host must be the first selector planned for the
 * resource.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { mountScopeShapeOf } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import {
  type ResourceBelowAncestor,
  randomResourceTrees,
  resourcesBelowAncestors,
} from '#fixtures/random-resource-trees.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { type AncestorRowRule, ancestorRowRule } from './ancestor-row-rule.ts'
import { collectMountScopeRefs } from './mount-scope-references.ts'
import { resolveRowScopeAncestry, scopingAncestorsOf } from './row-scope-ancestry.ts'
import { planRowScopeSelectors } from './scope-selectors.ts'

/** The ancestor that decides about the rows of a resource without authored scope, and how. */
function firstSelector({ bound, resource }: ResourceBelowAncestor) {
  const ancestry = resolveRowScopeAncestry(bound, resource)
  const { selectors } = planRowScopeSelectors({
    bound,
    ancestorsNearestFirst: ancestry ? scopingAncestorsOf(ancestry, catalog) : [],
    childShape: ancestry?.site && mountScopeShapeOf(ancestry.site),
    ancestorShape: ({ site }) => mountScopeShapeOf(site),
  })
  const [first] = selectors
  // `childUnresolved` has no ancestor, and an empty plan has no first selector; both give a
  // single-item array, which cannot equal the expected pair.
  return first && 'ancestor' in first ? [first.kind, first.ancestor.resource.id] : [first?.kind]
}

const SELECTOR_OF_RULE = { sameSource: 'sameTypeAncestor', elementHost: 'ancestorElementHost' } as const

test('rules, references and selectors name the same ancestor', () => {
  const seen = new Set<AncestorRowRule['kind']>()
  fc.assert(
    fc.property(randomResourceTrees, (project) => {
      for (const pair of resourcesBelowAncestors(project)) {
        const { bound, resource, ancestor } = pair
        // `scopingAncestorsOf` is called without an asked id and so drops ancestors on a root
        // model; the selectors could not name this one.
        if (catalog.isRootModel(ancestor.location)) continue
        const rule = ancestorRowRule({ childId: resource.id, ancestorId: ancestor.id, bound, catalog })
        seen.add(rule.kind)
        if (rule.kind === 'reference') {
          const { selection, property } = rule.selection
          const refs = collectMountScopeRefs(bound, catalog, resource)?.refs.map((ref) => [
            ref.direction,
            ref.ancestor.resource.id,
            ref.property,
          ])
          expect(refs).toContainEqual([selection.direction, ancestor.id, property])
        }
        if (rule.kind === 'sameSource' || rule.kind === 'elementHost') {
          expect(firstSelector(pair)).toEqual([SELECTOR_OF_RULE[rule.kind], ancestor.id])
        }
      }
    }),
    { numRuns: 2000 },
  )
  // Keeps the test from passing idly: the random projects must have led to all five kinds of rule,
  // or some branch above was never tried.
  expect([...seen].sort()).toEqual(['elementHost', 'reference', 'refused', 'sameSource', 'unconstrained'])
})
