import { useCallback } from 'react'
import { withoutHiddenValues } from '#core/editing/resources/hidden-values.ts'
import { judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataFault } from '#core/transforms/saving/master-data-errors.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { DraftRules } from './draft-store.ts'
import { type ResourceDraft, useResourceDraft } from './use-resource-draft.ts'

export const MASTER_DATA_DRAFTS: DraftRules<MasterDataResource, MasterDataFault> = {
  storedIn: ({ masterDataResources }, id) => masterDataResources.get(id),
  judge: judgeMasterDataEdit,
  withoutHidden: withoutHiddenValues,
}

export function useMasterDataDraft(
  resourceId: MasterDataResourceId,
): ResourceDraft<MasterDataResource, MasterDataFault> {
  const { pkg } = usePackagePage()
  const { findingLine } = useFindingWording()
  const wordFault = useCallback(
    (source: MasterDataFault) =>
      findingLine({
        family: 'masterData',
        subject: { kind: 'masterDataResource', packageId: pkg.id, resourceId },
        source,
      }),
    [findingLine, pkg.id, resourceId],
  )
  return useResourceDraft(resourceId, MASTER_DATA_DRAFTS, wordFault)
}
