import type { DirectChildDrop } from '#core/catalog/models/child-element-slots.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import { sampleRowOf } from '#core/transforms/binding-checks/binding-types/sample-values.ts'
import type { UnresolvedReference } from '#core/transforms/binding-checks/documents/expression-findings.ts'
import { indexChildFilledFields } from '#core/transforms/binding-checks/resources/child-filled-fields.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { analyzeMasterDataResource, NO_ROW, type ResourceAnalysis, type RowFacts } from './resource-analysis.ts'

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

/** What follows from the resources and their sample rows, and so outlives most edits of rows. */
type DocumentAnalysis = Omit<PackageMasterDataAnalysis, 'unsent'> & {
  /** Required fields that nothing fills; only of resources that have some. */
  readonly unsentFields: readonly (readonly [resource: MasterDataResource, fields: readonly string[]])[]
}

const analysesOfDocuments = new WeakChainCache<DocumentAnalysis>()

/**
 * Judges every stored resource for itself, without an earlier state: what was saved with an error still has it.
 * `rowFacts` are those that `packageMasterDataAnalysis` of the deployment fills in, which all callers use.
 */
export function computePackageMasterDataAnalysis(
  { catalog, ...ofPackage }: Omit<ResourceQuestion, 'resource'>,
  rowFacts: RowFacts,
): PackageMasterDataAnalysis {
  const revision = requirePackageRevision(ofPackage.project, ofPackage.pkg)
  const { project, pkg } = revision
  const resources = pkg.masterDataResources.toArray()
  const samples = resources.map((resource) => sampleRowOf(resource, revision)?.row ?? NO_ROW)
  const inputs = [project.structure, catalog, rowFacts, ...samples]
  const { unsentFields, ...documents } = cachedComputeWeakChain(analysesOfDocuments, inputs, pkg.id, () => {
    const judged = resources.map((resource) => ({
      resource,
      analysis: analyzeMasterDataResource({ catalog, pkg, project, resource }, rowFacts),
    }))
    const { directChildDrops } = indexChildFilledFields(catalog, pkg.structure)
    return { ...summaryOf(judged), directChildDrops }
  })
  const whenParentRowSends = unsentFields.filter(
    ([resource]) => rowFacts.rowSending({ catalog, pkg, project, resource }) === 'parentRowDecides',
  )
  return {
    ...documents,
    unsent: { whenParentRowSends: new Map(whenParentRowSends.map(([{ id }, fields]) => [id, fields])) },
  }
}

type JudgedResource = { readonly resource: MasterDataResource; readonly analysis: ResourceAnalysis }

function summaryOf(judged: readonly JudgedResource[]): Omit<DocumentAnalysis, 'directChildDrops'> {
  const unresolvedReferences = mapOf(judged, ({ analysis }) => present(analysis.unresolvedReferences))
  const catalogErrorIds = judged.flatMap(({ resource, analysis }) => (analysis.hasError ? [resource.id] : []))
  return {
    analyses: mapOf(judged, ({ analysis }) => analysis),
    errorIds: new Set([...catalogErrorIds, ...unresolvedReferences.keys()]),
    catalogErrorIds: new Set(catalogErrorIds),
    unresolvedReferences,
    slotIssues: mapOf(judged, ({ analysis }) => analysis.slotIssues),
    unsentFields: judged
      .filter(({ analysis }) => analysis.unsentRequiredFields.length > 0)
      .map(({ resource, analysis }) => [resource, analysis.unsentRequiredFields]),
  }
}

/** Without the resources for which there is no value. */
const mapOf = <Value>(
  judged: readonly JudgedResource[],
  select: (judged: JudgedResource) => Value | undefined,
): ByResource<Value> =>
  new Map(
    judged.flatMap((entry) => {
      const value = select(entry)
      return value === undefined ? [] : [[entry.resource.id, value] as const]
    }),
  )

const present = <Item>(items: readonly Item[]): readonly Item[] | undefined => (items.length === 0 ? undefined : items)
