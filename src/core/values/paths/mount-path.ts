/*
 * Builds, compares, renames and restores the paths that name a domain type or an inline list
 * inside one. Paths are plain objects told apart by `kind`; an inline element wraps one of the two
 * domain type paths as its host, so hosts never nest further. Equality rests on a text key.
 * Restoring checks unknown JSON as a tagged object first and its fields after that, and a failure
 * carries the place of the bad field.
 */
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

export type LocalMountPath = { readonly kind: 'local'; readonly typeId: DomainTypeId }

/** A type reached through a direct dependency of the package that holds the path. */
export type DependencyMountPath = {
  readonly kind: 'dependency'
  readonly firstHopPackageId: PackageId
  readonly typeId: DomainTypeId
}

export type DomainTypeMountPath = LocalMountPath | DependencyMountPath

/** The elements of an inline list: each id names a list property of the schema before it, the first one of the host. */
export type InlineElementMountPath = {
  readonly kind: 'inlineElement'
  readonly host: DomainTypeMountPath
  /**
   * The tuple demands at least one id; `restore` checks the same for JSON.
   */
  readonly propertyPath: readonly [PropertyId, ...PropertyId[]]
}

/** Names the domain type, or the inline list inside one, whose rows a resource or a binding reads. */
export type MountPath = DomainTypeMountPath | InlineElementMountPath

/**
 * Kept apart from `FIELDS` because a host must not be an `inlineElement`.
 */
const DOMAIN_TYPE_FIELDS: Readonly<Record<DomainTypeMountPath['kind'], readonly string[]>> = {
  local: ['typeId'],
  dependency: ['firstHopPackageId', 'typeId'],
}
const FIELDS: Readonly<Record<MountPath['kind'], readonly string[]>> = {
  ...DOMAIN_TYPE_FIELDS,
  inlineElement: ['host', 'propertyPath'],
}

const local = (typeId: DomainTypeId): LocalMountPath => ({ kind: 'local', typeId })

const dependency = (firstHopPackageId: PackageId, typeId: DomainTypeId): DependencyMountPath => ({
  kind: 'dependency',
  firstHopPackageId,
  typeId,
})

const inlineElement = (
  host: DomainTypeMountPath,
  propertyPath: readonly [PropertyId, ...PropertyId[]],
): InlineElementMountPath => ({ kind: 'inlineElement', host, propertyPath })

/**
 * Tells callers that the kind of path stays the same. The recursion below needs this: a renamed
 * host must still have a host's type.
 */
function renamePackageId<T extends MountPath>(path: T, oldId: PackageId, newId: PackageId): T
function renamePackageId(path: MountPath, oldId: PackageId, newId: PackageId): MountPath {
  if (path.kind === 'local') return path
  if (path.kind === 'dependency') return path.firstHopPackageId === oldId ? dependency(newId, path.typeId) : path
  const host = renamePackageId(path.host, oldId, newId)
  // An unchanged host comes back as the same object, so comparing identity is enough, and callers
  // can notice an unchanged path the same way.
  return host === path.host ? path : inlineElement(host, path.propertyPath)
}

export const MountPath = {
  local,
  dependency,
  inlineElement,

  isInlineElement: (path: MountPath): path is InlineElementMountPath => path.kind === 'inlineElement',

  /** The domain type whose declaration holds what is mounted. */
  typeRoute: (path: MountPath): DomainTypeMountPath => (path.kind === 'inlineElement' ? path.host : path),

  // For inline elements this is the type of the host.
  typeId: (path: MountPath): DomainTypeId => MountPath.typeRoute(path).typeId,

  // Nothing for inline elements, even when their host is local.
  localTypeId: (path: MountPath): DomainTypeId | undefined => (path.kind === 'local' ? path.typeId : undefined),

  // Restoring builds new objects, so equal paths need not be identical; identity is only the short
  // way.
  equals: (a: MountPath, b: MountPath): boolean =>
    a === b || MountPath.toResolutionKey(a) === MountPath.toResolutionKey(b),

  /** Two mount paths share a key exactly when they are equal. */
  toResolutionKey(path: MountPath): string {
    if (path.kind === 'local') return `local/${path.typeId}`
    if (path.kind === 'dependency') return `dependency/${path.firstHopPackageId}/${path.typeId}`
    // The list `prop_1` of type `dt_1` in package `old` gives
    // `inlineElement/dependency/old/dt_1/prop_1`.
    return `inlineElement/${MountPath.toResolutionKey(path.host)}/${path.propertyPath.join('/')}`
  },

  renamePackageId,

  restore(json: unknown): Result<MountPath, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(json, 'mount path', FIELDS, 'mount path kind')
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    // The whole JSON goes on, as `restoreDomainType` checks it again against its own table of
    // fields.
    if (fields.kind !== 'inlineElement') return MountPath.restoreDomainType(json)
    const host = RestoreError.at(['host'], MountPath.restoreDomainType(fields.host))
    if (host.kind === 'failure') return host
    const ids = RestoreError.traverseArray(['propertyPath'], fields.propertyPath, PropertyId.create)
    if (ids.kind === 'failure') return ids
    const [first, ...further] = ids.value
    // The comparison with `undefined` gives the compiler the non-empty tuple that `inlineElement`
    // demands; an empty list falls through to the refusal.
    if (first !== undefined) return Result.success(inlineElement(host.value, [first, ...further]))
    return Result.failure(RestoreError.invalidField(['propertyPath'], 'non-empty list of property ids', []))
  },

  restoreDomainType(json: unknown): Result<DomainTypeMountPath, RestoreError> {
    const refusal = RestoreError.unlessTaggedObject(
      json,
      'domain type mount path',
      DOMAIN_TYPE_FIELDS,
      'domain type mount path kind',
    )
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    // A function, so that a dependency's package id is parsed before its type id, and a failure
    // there is the one returned.
    const typeId = () => RestoreError.parseAt(['typeId'], fields.typeId, DomainTypeId)
    if (fields.kind === 'local') return Result.map(typeId(), local)
    return Result.flatMap(
      RestoreError.parseAt(['firstHopPackageId'], fields.firstHopPackageId, PackageId),
      (packageId) => Result.map(typeId(), (id) => dependency(packageId, id)),
    )
  },
}
