import { salvageBindings } from '#core/model/bindings/restore-binding.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { RestoreRejection, SalvagingResult } from '#core/values/errors/restore-rejection.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type ZuqMountError, ZuqMountLink } from './zuq-mount-link.ts'

/** What a master data resource takes from other resources. */
export type MasterDataResourceLinks = {
  /** The resource whose keys fill the bindings of the kind "resourceKey". */
  readonly resourceRef?: ResourceRef
  readonly zuqMounts: readonly ZuqMountLink[]
}

const EMPTY: MasterDataResourceLinks = { zuqMounts: [] }

export const MasterDataResourceLinks = {
  EMPTY,

  /** The errors of each mount; behind those of a mount whose field has one already, that it is the second. */
  collectStructuralErrors({ zuqMounts }: MasterDataResourceLinks): readonly ZuqMountError[] {
    const mounted = new Set<string>()
    return zuqMounts.flatMap((mount) => {
      const { parameterName } = mount
      const errors = ZuqMountLink.collectStructuralErrors(mount)
      if (parameterName.trim() === '') return errors
      if (mounted.has(parameterName)) return [...errors, { code: 'duplicateZuqMountParameterName', parameterName }]
      mounted.add(parameterName)
      return errors
    })
  },

  renamePackageId(links: MasterDataResourceLinks, oldId: PackageId, newId: PackageId): MasterDataResourceLinks {
    const resourceRef = links.resourceRef && ResourceRef.renamePackageId(links.resourceRef, oldId, newId)
    return resourceRef === links.resourceRef ? links : { ...links, resourceRef }
  },

  /** Nothing for links that hold nothing. */
  toSnapshotDto({ resourceRef, zuqMounts }: MasterDataResourceLinks): object | undefined {
    if (resourceRef === undefined && zuqMounts.length === 0) return undefined
    return {
      ...(resourceRef === undefined ? {} : { resourceRef }),
      ...(zuqMounts.length === 0 ? {} : { zuqMounts }),
    }
  },

  /** Leaves mounts out that cannot be restored, and tells them beside the links. */
  restore(json: unknown): SalvagingResult<MasterDataResourceLinks> {
    if (json === undefined) return { kind: 'success', value: EMPTY, rejections: [] }
    const refusal = RestoreError.unlessClosedObject(json, 'resource links', ['resourceRef', 'zuqMounts'])
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    const resourceRef = RestoreError.optionalAt(['resourceRef'], fields.resourceRef, ResourceRef.restore)
    if (resourceRef.kind === 'failure') return resourceRef
    const rejections: RestoreRejection[] = []
    const zuqMounts = salvageBindings(
      ['zuqMounts'],
      RestoreError.listOrNone(fields.zuqMounts),
      ZuqMountLink.restore,
      rejections,
    )
    if (zuqMounts.kind === 'failure') return zuqMounts
    const value = {
      ...(resourceRef.value === undefined ? {} : { resourceRef: resourceRef.value }),
      zuqMounts: zuqMounts.value,
    }
    return { kind: 'success', value, rejections }
  },
}
