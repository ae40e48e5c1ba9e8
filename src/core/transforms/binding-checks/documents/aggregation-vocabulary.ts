import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { isTypeResolutionOperable } from '#core/model/project/types/type-resolutions.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { AggregationSelector } from '#core/values/expressions/aggregation.ts'
import type { AggregationVocabulary, AggregationVocabularyEntry } from '#core/values/expressions/binding-expression.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

/** Names of all that expressions of the package can calculate with: rows of its own types, and lists inside rows. */
export function aggregationVocabularyOf(bound: ProjectPackage): AggregationVocabulary {
  const entries = new Map<string, AggregationVocabularyEntry | null>()
  return {
    entryOf: (selector) =>
      cachedCompute(entries, AggregationSelector.key(selector), () => entryOf(bound, selector) ?? null) ?? undefined,
  }
}

/** What is known of the package's types does not tell whether a name is wrong. */
type UnresolvedTypeSource = { readonly kind: 'typeSourceUnresolved'; readonly typeId: DomainTypeId }

/** For the search of wrong names; a type behind a broken source may have properties that nobody can see. */
export function buildAggregationReferenceVocabulary(
  bound: ProjectPackage,
): Result<AggregationVocabulary, UnresolvedTypeSource> {
  const resolutions = bound.project.typeIndex.resolvedTypesInPackage(bound.pkg)
  for (const [typeId, resolution] of resolutions) {
    if (!isTypeResolutionOperable(resolution)) return Result.failure({ kind: 'typeSourceUnresolved', typeId })
  }
  return Result.success(aggregationVocabularyOf(bound))
}

function entryOf(bound: ProjectPackage, selector: AggregationSelector): AggregationVocabularyEntry | undefined {
  const mount = selector.kind === 'ordinary' ? MountPath.local(selector.typeId) : selector.mount
  const site = bound.resolveMountPathToSite(mount)
  if (site === undefined) return undefined
  const propertyNames = namesOf(mountedSiteEffectiveProperties(site))
  if (site.kind === 'domainType') return { name: site.resolution.resolved.name, propertyNames }
  const lists = site.steps.map(({ propertyName }) => propertyName)
  return { name: [site.host.resolution.resolved.name, ...lists].join('.'), propertyNames }
}

const namesOf = ({ ordered }: EffectiveProperties): ReadonlyMap<string, string> =>
  new Map(ordered.map(({ id, name }) => [id, name]))
