import { assertNever } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PackageName } from '#core/values/names/names.ts'

type ModelFields = { readonly service: KvxServiceName; readonly modelName: KvxModelName }

/** Why no generated code writes the array memberships of a user data resource. */
export type ArrayMembershipBlocker =
  | ({ readonly kind: 'userModelMissing' | 'notRootModel' } & ModelFields)
  | ({
      readonly kind: 'noLinkedMaster'
      /** Absent when the model takes no master data. */
      readonly masterModelName?: KvxModelName
    } & ModelFields)
  | {
      readonly kind: 'linkedMasterNotInPackage'
      readonly linkedMasterResourceId: MasterDataResourceId
      readonly packageName: PackageName
    }
  | {
      readonly kind: 'targetTypeNotDeclared'
      readonly targetTypeName: DomainTypeName
      readonly packageName: PackageName
      readonly packageEditable: boolean
    }

/** By what a refusal is recognised again after packages and types got other names. */
export function arrayMembershipRefusalIdentity(blocker: ArrayMembershipBlocker): StaticValue {
  const { kind } = blocker
  switch (kind) {
    case 'linkedMasterNotInPackage':
      return { kind, linkedMasterResourceId: blocker.linkedMasterResourceId }
    case 'targetTypeNotDeclared':
      return { kind, packageEditable: blocker.packageEditable }
    case 'userModelMissing':
    case 'notRootModel':
    case 'noLinkedMaster':
      return DomainFingerprint.json(blocker)
    default:
      return assertNever(kind)
  }
}
