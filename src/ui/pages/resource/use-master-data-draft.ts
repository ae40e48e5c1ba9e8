import { withoutHiddenValues } from '#core/editing/resources/hidden-values.ts'
import { judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataFault } from '#core/transforms/saving/master-data-errors.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { DraftRules } from './draft-store.ts'
import { type ResourceDraft, useResourceDraft } from './use-resource-draft.ts'

export const MASTER_DATA_DRAFTS: DraftRules<MasterDataResource, MasterDataFault> = {
  storedIn: ({ masterDataResources }, id) => masterDataResources.get(id),
  judge: judgeMasterDataEdit,
  findingOf: (source, packageId, resourceId) => ({
    family: 'masterData',
    subject: { kind: 'masterDataResource', packageId, resourceId },
    source,
  }),
  withoutHidden: withoutHiddenValues,
  renamePackageId: MasterDataResource.renamePackageId,
  moving: {},
}

export const useMasterDataDraft = (
  resourceId: MasterDataResourceId,
): ResourceDraft<MasterDataResource, MasterDataFault> => useResourceDraft(resourceId, MASTER_DATA_DRAFTS)
