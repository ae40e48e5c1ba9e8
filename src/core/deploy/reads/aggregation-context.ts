/*
 * Gathers what the aggregate expressions of a resource read: rows of whole types, and rows that a
 * mount owns. Types come ready from the inputs collected for the resolver, while owned mounts are
 * read through a callback given to the aggregate reader. Warnings about owned rows are worked out
 * separately, for the selectors that the caller passes in.
 */
import { storedRowIdKey } from '#core/deploy/rows/composed-identity-issues.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { ownedMountDeployRows } from '#core/deploy/rows/resource-deploy-rows.ts'
import { InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { aggregationVocabularyOf } from '#core/transforms/binding-checks/documents/aggregation-vocabulary.ts'
import { type AggregationSelector, createAggregateReader } from '#core/values/expressions/aggregation.ts'
import type { RowAggregation } from '#core/values/expressions/row-evaluation.ts'
import { Result } from '#core/values/result.ts'
import { type AggregationInputs, aggregationRows, collectResolverAggregationInputs } from './aggregation-inputs.ts'
import { type AggregationWarning, OmittedInlineElement } from './read-warnings.ts'

/** What the expressions of one resource calculate with. All its rows share the results. */
export type AggregationContext = RowAggregation &
  AggregationInputs & {
    /**
     * Works only when called, so creating the context collects no such warnings.
     */
    readonly ownedWarningsFor: (selectors: Iterable<AggregationSelector>) => readonly AggregationWarning[]
  }

/**
 * The package and the resolver must belong together, because the inputs are cached by resolver
 * alone.
 */
export function computeAggregationContext(
  bound: ProjectPackage,
  instanceResolver: DeployInstanceResolver,
): AggregationContext {
  const inputs = collectResolverAggregationInputs(bound, instanceResolver)
  return {
    ...inputs,
    vocabulary: aggregationVocabularyOf(bound),
    readAggregate: createAggregateReader(inputs.typesById, (mount) =>
      Result.map(ownedMountDeployRows(bound.pkg, bound.project, mount), ({ source, selection }) => ({
        name: source.schemaName,
        properties: InlineElementSchema.effectiveProperties(source.schema).ordered,
        rows: aggregationRows(selection),
      })),
    ),
    // Reads the owned mounts by itself and does not depend on `readAggregate` having run before.
    ownedWarningsFor: (selectors) => collectOwnedAggregationWarnings(bound, selectors),
  }
}

/** Elements of inline lists that were read and are not sent, or not under an id of their own. */
function collectOwnedAggregationWarnings(
  { pkg, project }: Pick<ProjectPackage, 'pkg' | 'project'>,
  selectors: Iterable<AggregationSelector>,
): readonly AggregationWarning[] {
  return Array.from(selectors).flatMap((selector): readonly AggregationWarning[] => {
    // Ordinary selectors name a type and have no mount, so there are no inline elements to tell
    // about.
    if (selector.kind === 'ordinary') return []
    const { mount } = selector
    const owned = ownedMountDeployRows(pkg, project, mount)
    // The read itself has told why there are no rows.
    if (owned.kind === 'failure') return []
    // The two lists are told apart by kind: identity issues carry the owner and the key of the
    // stored id, inline issues are elements left out. One selector can give both.
    const { identityIssues, inlineIssues } = owned.value
    return [
      ...identityIssues.map(({ owner, issue }) => ({
        kind: 'aggregationHostIdentityIssue' as const,
        mount,
        storedIdKey: storedRowIdKey(owner, issue.rowKey),
        owner,
        issue,
      })),
      ...inlineIssues.map((issue) => ({
        kind: 'aggregationElementOmitted' as const,
        ...OmittedInlineElement.fromDeployIssue(issue),
      })),
    ]
  })
}
