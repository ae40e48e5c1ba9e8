import { useCallback } from 'react'
import { withoutHiddenValues } from '#core/editing/resources/hidden-values.ts'
import { judgeMasterDataEdit } from '#core/editing/resources/judge-edit.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataFault } from '#core/transforms/saving/master-data-errors.ts'
import { Finding } from '#core/validation/packages/findings.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { DraftRules } from './draft-store.ts'
import { type ResourceDraft, useResourceDraft } from './use-resource-draft.ts'

export const MASTER_DATA_DRAFTS: DraftRules<MasterDataResource, MasterDataFault> = {
  storedIn: ({ masterDataResources }, id) => masterDataResources.get(id),
  judge: judgeMasterDataEdit,
  withoutHidden: withoutHiddenValues,
  renamePackageId: MasterDataResource.renamePackageId,
  moving: {},
}

export function useMasterDataDraft(
  resourceId: MasterDataResourceId,
): ResourceDraft<MasterDataResource, MasterDataFault> {
  const { pkg } = usePackagePage()
  const { lineIn } = useFindingWording()
  const wordFault = useCallback(
    (source: MasterDataFault) =>
      lineIn('subject')(
        Finding.of({
          family: 'masterData',
          subject: { kind: 'masterDataResource', packageId: pkg.id, resourceId },
          tier: 'error',
          source,
        }),
      ).message,
    [lineIn, pkg.id, resourceId],
  )
  return useResourceDraft(resourceId, MASTER_DATA_DRAFTS, wordFault)
}
