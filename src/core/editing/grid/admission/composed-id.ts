/*
 * Works in two stages. The outer call sorts the key members of a type and prepares the lookup of
 * referenced ids for one package; the function that it returns composes an id from the values of
 * one row. A composer can thus serve many rows, but it stays tied to the project that it was made
 * for.
 */
import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { CompositeKeyFailure } from '#core/rows/identity/keys/composite-key-failure.ts'
import { composeKey } from '#core/rows/identity/keys/composite-key-id.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** The id that follows from the key of a row of the package; nothing while the key is being filled in. */
export function rowIdComposer(
  project: Project,
  packageId: PackageId,
  type: ResolvedType,
): (values: InstanceValues) => Result<DomainTypeInstanceId | undefined, CompositeKeyFailure> {
  const members = sortedCompositeKeyOrder(type.identity.compositeKey ?? [])
  // A type without a key gives success without an id for whatever values, and the package is not
  // even looked up.
  if (members.length === 0) return () => Result.success()
  const { pkg } = requirePackage(project, packageId)
  const { resolveCanonicalId: resolve } = CompositeIdentityContext.forPackage(pkg, project, 'package')
  return (values) =>
    Result.map(composeKey({ type, members, values, mode: 'tolerant', resolve }), (key) =>
      key.kind === 'composed' ? key.id : undefined,
    )
}
