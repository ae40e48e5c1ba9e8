import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import { type BuiltEntry, sentBindingSlotIssues } from '#core/transforms/binding-checks/binding-types/wire-values.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

type SlotIssueOfResource = BindingSlotIssue & { readonly resourceId: MasterDataResourceId }

/** Values that reach the backend with an entry and do not fit their fields. */
export function sentSlotIssues(
  resource: MasterDataResource,
  entry: BuiltEntry,
  { catalog, pkg, project }: BuildScope,
): readonly SlotIssueOfResource[] {
  const { id: resourceId } = resource
  const known = packageMasterDataAnalysis({ catalog, pkg, project }).slotIssues.get(resourceId) ?? []
  return sentBindingSlotIssues(known, entry, { catalog, pkg, project, resource }).map((issue) => ({
    ...issue,
    resourceId,
  }))
}
