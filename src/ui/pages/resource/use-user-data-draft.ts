import { useCallback } from 'react'
import { judgeUserDataEdit } from '#core/editing/resources/judge-edit.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { UserDataFault } from '#core/transforms/saving/user-data/user-data-fault.ts'
import { Finding } from '#core/validation/packages/findings.ts'
import type { UserDataResourceId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { DraftRules } from './draft-store.ts'
import { type ResourceDraft, useResourceDraft } from './use-resource-draft.ts'

export const USER_DATA_DRAFTS: DraftRules<UserDataResource, UserDataFault> = {
  storedIn: ({ userDataResources }, id) => userDataResources.get(id),
  judge: judgeUserDataEdit,
  withoutHidden: ({ edited }) => edited,
  renamePackageId: UserDataResource.renamePackageId,
  moving: {},
}

export function useUserDataDraft(resourceId: UserDataResourceId): ResourceDraft<UserDataResource, UserDataFault> {
  const { pkg } = usePackagePage()
  const { lineIn } = useFindingWording()
  const wordFault = useCallback(
    (source: UserDataFault) =>
      lineIn('subject')(
        Finding.of({
          family: 'userData',
          subject: { kind: 'userDataResource', packageId: pkg.id, resourceId },
          tier: 'error',
          source,
        }),
      ).message,
    [lineIn, pkg.id, resourceId],
  )
  return useResourceDraft(resourceId, USER_DATA_DRAFTS, wordFault)
}
