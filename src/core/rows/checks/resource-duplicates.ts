import { canonicalActionProgram } from '#core/model/bindings/canonical-program.ts'
import {
  canonicalActionPropertyBindings,
  canonicalBindings,
  canonicalProjections,
  sortZuqMountLinks,
} from '#core/model/resources/domain-fingerprint.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'

// Two resources of a package that share such a text are one resource, written twice. Their ids and parents don't count.

export const dupKeyForUserData = ({
  location: { service, modelName },
  linkedMasterResourceId,
  ownMountPath,
  declaredBindings,
  existencePropertyId,
  projectionBindings,
}: UserDataResource): string =>
  DomainFingerprint.canonicalize({
    location: { service, modelName },
    authored: {
      linkedMasterResourceId,
      ownMountPath,
      declaredBindings: canonicalBindings(declaredBindings),
      existencePropertyId,
      projectionBindings: canonicalProjections(projectionBindings),
    },
  })

export const dupKeyForMasterData = ({
  location: { service, modelName },
  ownMountPath,
  rowSelection,
  resourceLinks: { resourceRef, zuqMounts },
  declaredBindings,
  actionProgram,
  actionPropertyBindings,
}: MasterDataResource): string =>
  DomainFingerprint.canonicalize({
    location: { service, modelName },
    ownMountPath,
    rowSelection,
    authored: {
      resourceRef,
      zuqMounts: sortZuqMountLinks(zuqMounts),
      declaredBindings: canonicalBindings(declaredBindings),
      actionProgram: actionProgram && canonicalActionProgram(actionProgram),
      actionPropertyBindings: canonicalActionPropertyBindings(actionPropertyBindings),
    },
  })
