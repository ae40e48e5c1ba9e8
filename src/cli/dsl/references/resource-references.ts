import {
  type MasterDataDefinition,
  type ResourceSpec,
  resourceOf,
  type UserDataDefinition,
} from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltResourceRef } from '#cli/dsl/records/built-package.ts'

type ResolvedResource = { readonly resourceKind: 'masterData' | 'userData'; readonly resourceId: string }

/** Stands in for a resource that the package lacks, until the build fails at its end. */
const UNRESOLVED_ID = 'unresolved'

/** A resource of this package. `place` says to people where it is named. */
export function resolveResourceReference(
  context: BuildContext,
  resource: MasterDataDefinition | UserDataDefinition,
  place: string,
): ResolvedResource {
  const resourceKind = resource.kind
  const resourceId =
    resource.kind === 'masterData' ? context.masterIdByDef.get(resource) : context.userIdByDef.get(resource)
  if (resourceId === undefined) context.errors.push({ kind: 'unresolvedResourceRef', context: place })
  return { resourceKind, resourceId: resourceId ?? UNRESOLVED_ID }
}

/** A resource wherever it is, in the form of the files. */
export function resourceRefOf(context: BuildContext, written: ResourceSpec, place: string): BuiltResourceRef {
  const resource = resourceOf(written)
  if (resource.kind !== 'external') return { kind: 'local', ...resolveResourceReference(context, resource, place) }
  const { kind, sourcePackageId, resourceKind, resourceId } = resource
  return sourcePackageId === context.packageId
    ? { kind: 'local', resourceKind, resourceId }
    : { kind, sourcePackageId, resourceKind, resourceId }
}
