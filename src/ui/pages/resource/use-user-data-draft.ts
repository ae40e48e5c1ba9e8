import { judgeUserDataEdit } from '#core/editing/resources/judge-edit.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { UserDataFault } from '#core/transforms/saving/user-data/user-data-fault.ts'
import type { UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { DraftRules } from './draft-store.ts'
import { type ResourceDraft, useResourceDraft } from './use-resource-draft.ts'

const USER_DATA_DRAFTS: DraftRules<UserDataResource, UserDataFault> = {
  storedIn: ({ userDataResources }, id) => userDataResources.get(id),
  judge: judgeUserDataEdit,
  findingOf: (source, packageId, resourceId) => ({
    family: 'userData',
    subject: { kind: 'userDataResource', packageId, resourceId },
    source,
  }),
  withoutHidden: ({ edited }) => edited,
  renamePackageId: UserDataResource.renamePackageId,
  moving: {},
}

export const useUserDataDraft = (resourceId: UserDataResourceId): ResourceDraft<UserDataResource, UserDataFault> =>
  useResourceDraft(resourceId, USER_DATA_DRAFTS)
