/*
 * Changes the keys by which rows and list elements are identified, as commands that give back an
 * edited package or an error. For the composite key of a type, the request is first turned into a
 * new declaration, starting from the key that is resolved now. The edited package is then put into
 * a revision of the project, and the edit is refused if it brings a key issue that was not there
 * before or if the identity check objects. The element key of a list takes a shorter path: it
 * edits the schema in place, without those two checks.
 */
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import { editElementSchema, replaceProperty } from '#core/model/domain-types/domain-type-edits.ts'
import { OverlayCompositeKeyMode } from '#core/model/domain-types/identity/composite-key-mode.ts'
import { BindingHintPolicy } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import {
  type CompositeKeyResolvabilityIssue,
  validateCompositeKeyResolvability,
} from '#core/rows/identity/keys/composite-key-resolvability.ts'
import { compositeKeyResolvabilityIssueError } from '#core/validation/types/composite-key-issues.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type DomainTypeCommand, resolvedTypeOf, withDomainType } from './command-input.ts'
import { admitIdentity } from './identity-conflict.ts'

/**
 * A request, not the stored form: withKey turns it into a key mode for an overlay or into a member
 * list for another type.
 */
export type CompositeKeyUpdate =
  /** The key of the type that an extension extends counts again. */
  | { readonly kind: 'inherit' }
  /** The rows have no key. */
  | { readonly kind: 'suppress' }
  | { readonly kind: 'override'; readonly members: readonly PropertyId[] }
  /** One member more or less than the key has, whoever has changed it. */
  | { readonly kind: 'addMember' | 'removeMember'; readonly propertyId: PropertyId }

export const updateDomainTypeCompositeKeyInPackage =
  ({ typeId, update }: { readonly typeId: DomainTypeId; readonly update: CompositeKeyUpdate }): DomainTypeCommand =>
  (context) => {
    const { pkg, project } = context
    // Adding or removing a member starts from the resolved key, since an overlay that inherits its
    // key states no members of its own.
    const edited = withDomainType(pkg, typeId, (type) =>
      Result.success(withKey(type, resolvedTypeOf(context, typeId).identity.compositeKey ?? [], update)),
    )
    return Result.flatMap(edited, (edit) => {
      // The helpers below return the type they were given when nothing changes. An edit that is
      // the package itself therefore ends here, without building a revision or running the checks.
      if (edit === pkg) return Result.success({ edit, result: undefined })
      const { project: after } = requirePackageRevision(project, edit)
      // Issues are compared by text, because the two validations build separate objects. If
      // members a and b are both broken, removing a leaves the issue of b, which is known, so the
      // edit passes; adding a broken c gives a new text and is refused.
      const known = new Set(keyIssuesOf(project, pkg, typeId).map(textOf))
      const issue = keyIssuesOf(after, edit, typeId).find((found) => !known.has(textOf(found)))
      if (issue !== undefined) return Result.failure(compositeKeyResolvabilityIssueError(issue, after))
      // Runs after the key check, so a key that cannot be resolved is reported before an identity
      // conflict.
      const admitted = admitIdentity(project, after, { packageId: pkg.id, domainTypeId: typeId })
      return Result.map(admitted, () => ({ edit, result: undefined }))
    })
  }

/** `current` is the key with which the rows get their ids now, which may come from the source. */
function withKey(type: DomainType, current: readonly PropertyId[], update: CompositeKeyUpdate): DomainType {
  switch (update.kind) {
    case 'inherit':
      // A type that is not an overlay extends nothing, so there is no key to fall back to and it
      // stays as it is.
      return type.kind === 'overlay' ? withMode(type, OverlayCompositeKeyMode.inherit()) : type
    case 'suppress':
      return withMembersOfKey(type, [])
    case 'override':
      return withMembersOfKey(type, update.members)
    case 'addMember':
      // For an overlay that inherits [a, b], adding c writes an override of [a, b, c], which from
      // then on no longer follows the source. Adding b returns the type unchanged.
      return current.includes(update.propertyId) ? type : withMembersOfKey(type, [...current, update.propertyId])
    case 'removeMember':
      // Removing the last member leaves an empty list, which suppresses the key of an overlay; it
      // does not go back to inheriting.
      return current.includes(update.propertyId)
        ? withMembersOfKey(
            type,
            current.filter((id) => id !== update.propertyId),
          )
        : type
    default:
      return assertNever(update)
  }
}

/**
 * An empty list means that there is no key. An overlay has to say so with a mode of its own,
 * because inheriting is something else; other types just lack the field.
 */
function withMembersOfKey(type: DomainType, members: readonly PropertyId[]): DomainType {
  if (type.kind === 'overlay') {
    return withMode(
      type,
      members.length === 0 ? OverlayCompositeKeyMode.suppress() : OverlayCompositeKeyMode.override(members),
    )
  }
  const { compositeKey = [] } = type
  // Order counts: [a, b] and [b, a] are different keys. The lengths are compared too, since [a]
  // would otherwise pass as equal to [a, b].
  const isSame = compositeKey.length === members.length && compositeKey.every((id, index) => members[index] === id)
  if (isSame) return type
  // The field is taken out first, so that a type without a key has no compositeKey at all instead
  // of an empty list.
  const { compositeKey: _, ...without } = type
  return members.length === 0 ? without : { ...without, compositeKey: members }
}

/**
 * Modes are compared by content, because callers build a new one each time and a comparison by
 * reference would report a change for an equal mode.
 */
const withMode = (
  type: Extract<DomainType, { readonly kind: 'overlay' }>,
  mode: OverlayCompositeKeyMode,
): DomainType =>
  JSON.stringify(type.compositeKeyMode) === JSON.stringify(mode) ? type : { ...type, compositeKeyMode: mode }

/**
 * The project has to contain this revision of the package, as the target comes from its type
 * index. A type that the index cannot resolve gives no issues.
 */
function keyIssuesOf(project: Project, pkg: Package, typeId: DomainTypeId): readonly CompositeKeyResolvabilityIssue[] {
  const bound = requirePackageRevision(project, pkg)
  const target = project.typeIndex.resolvedTypeInPackage(pkg, typeId)
  return target === undefined
    ? []
    : validateCompositeKeyResolvability({ target, lookup: bound.createRefTargetIdentityLookup() })
}

/** A key that is broken already can be mended member by member. */
const textOf = ({ code, memberPropertyId }: CompositeKeyResolvabilityIssue): string => `${code}/${memberPropertyId}`

export type ElementKeyMember = {
  readonly typeId: DomainTypeId
  /** Down to the list whose elements have the key. */
  readonly propertyPath: readonly [PropertyId, ...PropertyId[]]
  readonly propertyId: PropertyId
  /**
   * The state that is wanted, not a switch: asking twice for the same state changes nothing.
   */
  readonly isMember: boolean
}

/** Members of an element's key come with master data, so that a new one is bound to it. */
export const setElementKeyMemberInPackage =
  ({ typeId, propertyPath, propertyId, isMember }: ElementKeyMember): DomainTypeCommand =>
  ({ pkg }) => {
    const edited = withDomainType(pkg, typeId, (type) => {
      const changed = editElementSchema(type, propertyPath, (schema) => {
        const { elementKey = [] } = schema
        if (elementKey.includes(propertyId) === isMember) return Result.success(schema)
        // Removal does not look the property up, so a member whose property is gone can still be
        // taken out. The binding hint stays as it was set.
        if (!isMember) return Result.success({ ...schema, elementKey: elementKey.filter((id) => id !== propertyId) })
        const property = schema.declared.get(propertyId)
        if (property === undefined) return Result.failure(CoreError.notFound('Property', propertyId))
        // The first hint allowed for a key member is taken, even if the property has another
        // allowed one; its present hint stays if the list is empty.
        const [bindingHint = property.bindingHint] = BindingHintPolicy.allowedHints(property.type, 'elementKeyMember')
        const bound = replaceProperty(schema, withMembers(property, { bindingHint }))
        // The key is extended on the schema that replaceProperty returns, so the new hint and the
        // new member arrive together or not at all.
        return Result.map(bound, (next) => ({ ...next, elementKey: [...elementKey, propertyId] }))
      })
      return Result.mapError(changed, (error): ApplicationError => toApplicationError(error))
    })
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }
