import type { DirectChildDrop } from '#core/catalog/models/child-element-slots.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import type { UnresolvedReference } from '#core/transforms/binding-checks/documents/expression-findings.ts'
import { indexChildFilledFields } from '#core/transforms/binding-checks/resources/child-filled-fields.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { analyzeMasterDataResource, type ResourceAnalysis, type RowFacts } from './resource-analysis.ts'

type ByResource<Value> = ReadonlyMap<MasterDataResourceId, Value>

/** What is wrong with the master data of a package as it is stored. */
export type PackageMasterDataAnalysis = {
  readonly analyses: ByResource<ResourceAnalysis>
  /** Resources with an error, or with calculations that name what the package lacks. */
  readonly errorIds: ReadonlySet<MasterDataResourceId>
  /** Those with an error. */
  readonly catalogErrorIds: ReadonlySet<MasterDataResourceId>
  /** Only of resources that have some. */
  readonly unresolvedReferences: ByResource<readonly UnresolvedReference[]>
  readonly unsent: {
    /** Required fields that are missing wherever the row of the parent is sent. */
    readonly whenParentRowSends: ByResource<readonly string[]>
  }
  /** Resources for which the format of their parent has no place. */
  readonly directChildDrops: ByResource<DirectChildDrop>
  /** Of resources whose fields are known. */
  readonly slotIssues: ByResource<readonly BindingSlotIssue[]>
}

const analysesOfProjects = new WeakChainCache<PackageMasterDataAnalysis>()

/**
 * Judges every stored resource for itself, without an earlier state: what was saved with an error still has it.
 * `rowFacts` are those that `packageMasterDataAnalysis` of the deployment fills in, which all callers use.
 */
export function computePackageMasterDataAnalysis(
  { catalog, pkg, project }: Omit<ResourceQuestion, 'resource'>,
  rowFacts: RowFacts,
): PackageMasterDataAnalysis {
  const revision = requirePackageRevision(project, pkg)
  return cachedComputeWeakChain(analysesOfProjects, [revision.project, catalog, rowFacts], pkg.id, () => {
    const judged = revision.pkg.masterDataResources.toArray().map((resource) => {
      const question = { catalog, pkg: revision.pkg, project: revision.project, resource }
      return { question, id: resource.id, analysis: analyzeMasterDataResource(question, rowFacts) }
    })
    const mapOf = <Value>(select: (entry: (typeof judged)[number]) => Value | undefined): ByResource<Value> =>
      new Map(
        judged.flatMap((entry) => {
          const value = select(entry)
          return value === undefined ? [] : [[entry.id, value] as const]
        }),
      )
    const unresolvedReferences = mapOf(({ analysis }) => present(analysis.unresolvedReferences))
    const catalogErrorIds = judged.flatMap(({ id, analysis }) => (analysis.hasError ? [id] : []))
    return {
      analyses: mapOf(({ analysis }) => analysis),
      errorIds: new Set([...catalogErrorIds, ...unresolvedReferences.keys()]),
      catalogErrorIds: new Set(catalogErrorIds),
      unresolvedReferences,
      unsent: {
        whenParentRowSends: mapOf(({ analysis, question }) => {
          const fields = present(analysis.unsentRequiredFields)
          return fields && rowFacts.rowSending(question) === 'parentRowDecides' ? fields : undefined
        }),
      },
      directChildDrops: indexChildFilledFields(catalog, revision.pkg.structure).directChildDrops,
      slotIssues: mapOf(({ analysis }) => analysis.slotIssues),
    }
  })
}

const present = <Item>(items: readonly Item[]): readonly Item[] | undefined => (items.length === 0 ? undefined : items)
