import { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import { RestoreError, type RestorePath } from '#core/values/errors/restore-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

// Delegated actions and buttons name the resource that they act on with its package. In a file the own package has no
// name, so that a package can be renamed, or copied, without a change to these files.

type TargetMapper = (target: unknown) => Result<unknown, RestoreError>
type Mapped = Result<unknown, RestoreError>

const storedTarget =
  (packageId: PackageId): TargetMapper =>
  (target) =>
    Result.map(ExternalResourceRef.restore(target), ({ sourcePackageId, ...inside }) =>
      sourcePackageId === packageId ? { kind: 'local', ...inside } : { kind: 'external', sourcePackageId, ...inside },
    )

const restoredTarget =
  (packageId: PackageId): TargetMapper =>
  (target) =>
    Result.map(ResourceRef.restore(target), (ref) =>
      ref.kind === 'local'
        ? ExternalResourceRef.fromTarget(packageId, ref)
        : ExternalResourceRef.fromTarget(ref.sourcePackageId, ref),
    )

/** A domain type between its snapshot and its file, with all element schemas inside it. */
export const DomainTypeTargets = {
  toFile: (snapshot: unknown, packageId: PackageId): unknown =>
    Result.unwrap(mapSchema(snapshot, storedTarget(packageId))),

  fromFile: (content: unknown, packageId: PackageId): Mapped => mapSchema(content, restoredTarget(packageId)),
}

/** The same for a UI component. */
export const UiComponentTargets = {
  toFile: (snapshot: unknown, packageId: PackageId): unknown =>
    Result.unwrap(mapElements(snapshot, 'items', mapTargetOf(storedTarget(packageId)))),

  fromFile: (content: unknown, packageId: PackageId): Mapped =>
    mapElements(content, 'items', mapTargetOf(restoredTarget(packageId))),
}

const mapTargetOf =
  (mapTarget: TargetMapper): TargetMapper =>
  (owner) =>
    mapMember(owner, 'targetResource', mapTarget)

/** What is nested deeper than a type may be stays as it is, for the restore to refuse. */
function mapSchema(schema: unknown, mapTarget: TargetMapper, depth = 1): Mapped {
  if (depth > MAX_NESTING_DEPTH) return Result.success(schema)
  const withTargets = mapElements(schema, 'delegatedActions', mapTargetOf(mapTarget))
  return Result.flatMap(withTargets, (mapped) =>
    mapElements(mapped, 'declared', (property) =>
      mapAt(property, ['type', 'elementType', 'schema'], (inner) => mapSchema(inner, mapTarget, depth + 1)),
    ),
  )
}

const mapElements = (owner: unknown, name: string, mapper: TargetMapper): Mapped =>
  mapMember(owner, name, (list) =>
    Array.isArray(list)
      ? Result.traverse(list, (element: unknown, index) => RestoreError.at([index], mapper(element)))
      : Result.success(list),
  )

const mapAt = (owner: unknown, [name, ...rest]: RestorePath, mapper: TargetMapper): Mapped =>
  name === undefined ? mapper(owner) : mapMember(owner, String(name), (member) => mapAt(member, rest, mapper))

/** Leaves alone what is absent or no object: the restore says what is wrong with it. */
function mapMember(owner: unknown, name: string, mapper: TargetMapper): Mapped {
  if (!isPlainObject(owner) || owner[name] === undefined) return Result.success(owner)
  const member = RestoreError.at([name], mapper(owner[name]))
  return Result.map(member, (mapped) => (mapped === owner[name] ? owner : { ...owner, [name]: mapped }))
}
