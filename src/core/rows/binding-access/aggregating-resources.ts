import { materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { ExpressionText, type WrittenAggregationCall } from '#core/values/expressions/call-arguments.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** Whether an expression of a resource aggregates what is looked for. */
export type AggregationUsage = 'none' | 'possible' | 'undetermined'

type AggregatingResource = {
  readonly resource: MasterDataResource
  readonly kind: Exclude<AggregationUsage, 'none'>
}

/** Each resource once, with the most certain of its calls. */
export const classifyAggregatingMasterData = (
  resources: Iterable<MasterDataResource>,
  classify: (call: WrittenAggregationCall) => AggregationUsage,
): readonly AggregatingResource[] =>
  Array.from(resources).flatMap((resource): readonly AggregatingResource[] => {
    const usages = new Set(aggregationCallsOf(resource).map(classify))
    if (usages.has('possible')) return [{ resource, kind: 'possible' }]
    return usages.has('undetermined') ? [{ resource, kind: 'undetermined' }] : []
  })

const calls = new WeakMap<MasterDataResource, readonly WrittenAggregationCall[]>()

/** The aggregations of the model's bindings and of the requests that the resource sends. */
export const aggregationCallsOf = (resource: MasterDataResource): readonly WrittenAggregationCall[] =>
  cachedCompute(calls, resource, () =>
    [
      resource.declaredBindings,
      ...MasterDataResource.programScopes(resource).map(({ program }) => materializedRequestBindings(program)),
    ].flatMap((bindings) => bindings.filterByKind('expression').flatMap(ExpressionText.calls)),
  )

/** Whether the call sums up the property, or elements of a list in it. */
export const expressionReadsProperty = (
  { selector, propertyArgument }: WrittenAggregationCall,
  propertyId: PropertyId,
): boolean =>
  propertyArgument === propertyId ||
  (selector?.kind === 'inlineElement' && selector.mount.propertyPath.includes(propertyId))
