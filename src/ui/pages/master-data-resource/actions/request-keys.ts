import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { KeyResource } from '#core/editing/resources/action-keys.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import {
  isNamedBy,
  onlyFullestOf,
  type RequestResource,
  requestResourcesOf,
  resourceOfRequest,
} from '#ui/pages/master-data-grid/panes/request-resources.ts'
import type { Bindings } from '#ui/pages/master-data-resource/fields/binding-editing.ts'

/** The player for whom the action runs. */
export const isFilledByBackend = (field: FormField, filled: Bindings | readonly OutputParameterMapping[]): boolean =>
  isUserIdParameter(field) &&
  filled.every((binding) => binding.kind === 'placeholder' && binding.value === USER_ID_PLACEHOLDER)

/** A resource as the package refers to it. */
export const keysOf = ({ packageId, resource, fields }: RequestResource, ownPackageId: PackageId): KeyResource => ({
  ref:
    packageId === ownPackageId
      ? ResourceRef.local('masterData', resource.id)
      : { kind: 'external', ...ExternalResourceRef.masterData(packageId, resource.id) },
  fields,
})

/** From which resource the request has its keys, be it by reference or as fixed values. */
export function keyResourceOf(
  bindings: Bindings,
  resources: readonly RequestResource[],
  resourceRef: ResourceRef | undefined,
  ownPackageId: PackageId,
): RequestResource | undefined {
  if (resourceRef !== undefined && bindings.some(({ kind }) => kind === 'resourceKey')) {
    return resources.find((each) => isNamedBy(resourceRef, each, ownPackageId))
  }
  const fixed = bindings.flatMap((binding) =>
    binding.kind === 'static' ? [[binding.parameterName, binding.value] as const] : [],
  )
  return resourceOfRequest(resources, Object.fromEntries(fixed))
}

/** The keys with which a new action begins: those of the only resource that gives it most of them. */
export function obviousKeysOf(request: Parameters<typeof requestResourcesOf>[0]): KeyResource | undefined {
  const only = onlyFullestOf(requestResourcesOf(request))
  return only && keysOf(only, request.pkg.id)
}
