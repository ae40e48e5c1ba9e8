/*
 * Gives an inherited property a local name in an extending type, or takes that name away. The
 * command resolves the type with its sources, checks the wanted name against the other properties
 * and the extensions of the type, and stores the result in the map of renamed properties. Taking a
 * name away is checked as well, because the name from the source then comes back into use. Every
 * refusal leaves with the same field name, whichever check it came from.
 */
import type { OverlayDomainType } from '#core/model/domain-types/domain-type.ts'
import { DomainTypeError } from '#core/model/domain-types/domain-type-error.ts'
import {
  findInheritedById,
  type HeldProperty,
  sourceNameOf,
} from '#core/model/domain-types/properties/held-properties.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import {
  type DomainTypeCommand,
  propertyNameFrom,
  resolvedTypeOf,
  withDomainType,
  withFreeName,
} from './command-input.ts'
import { extensionNames, keepingConditions, usedByExtension } from './follow-property-names.ts'

type InheritedPropertyName = {
  readonly typeId: DomainTypeId
  readonly sourcePropertyId: PropertyId
  /** Nothing, a blank text and the name at the source take the local name away. */
  readonly localName: string | null
}

/** Gives an inherited property another name in the type that extends its source. */
export const renameInheritedPropertyInPackage = ({
  typeId,
  sourcePropertyId,
  localName,
}: InheritedPropertyName): DomainTypeCommand =>
  keepingConditions((context) => {
    const edited = withDomainType(context.pkg, typeId, (type) => {
      // This belongs inside the step: withDomainType has found the type by now, so an unknown ID
      // ends as notFound and does not reach the invariant in resolvedTypeOf.
      const resolved = resolvedTypeOf(context, typeId)
      const inherited = findInheritedById(resolved.properties, sourcePropertyId)
      const isStored = type.kind === 'overlay' && type.renamedInheritedProperties.has(sourcePropertyId)
      const isCleared = !localName?.trim()
      // A stored name can be cleared even when the source no longer has the property; without
      // `isStored` such an entry could not be removed.
      if (type.kind === 'overlay' && isCleared && (isStored || inherited)) {
        // Only an applied alias hides the source name. Say `cost` is shown as `price`: clearing
        // frees `cost` again, so `cost` must pass the same checks as a typed name. Otherwise there
        // is nothing to check.
        const freed = inherited?.alias?.kind === 'applied' ? inherited.alias.sourcePropertyName : undefined
        return Result.map(
          inherited === undefined || freed === undefined
            ? Result.success()
            : admittedAlias(freed, namesBeside(resolved, inherited, context.project)),
          () => withAlias(type, sourcePropertyId, undefined),
        )
      }
      if (type.kind === 'local' || inherited === undefined) {
        const declaration = { packageId: context.pkg.id, domainTypeId: typeId }
        return Result.failure(
          notInherited({ kind: 'inheritedPropertyRenameUnavailable', type: declaration, sourcePropertyId }),
        )
      }
      // Blank input has been dealt with above, so the fallback to an empty text only satisfies the
      // type. Typing the source name stores no alias.
      return Result.map(admittedAlias(localName ?? '', namesBeside(resolved, inherited, context.project)), (name) =>
        withAlias(type, sourcePropertyId, name === sourceNameOf(inherited) ? undefined : name),
      )
    })
    return Result.map(
      Result.mapError(edited, (error) => ({ ...error, field: 'renameInheritedProperty' })),
      (edit) => ({ edit, result: undefined }),
    )
  })

/** The names that the property cannot have. */
function namesBeside(resolved: ResolvedType, { property }: HeldProperty, project: Project) {
  // The property itself is left out, so giving it the name it already has is no clash.
  const others = resolved.properties.held().filter((entry) => entry.property.id !== property.id)
  const extensionUsing = extensionNames({ project, resolved, propertyId: property.id })
  // Both names of a neighbour count. If `cost` is shown as `price`, another property can take
  // neither.
  const isTaken = (name: string) =>
    others.some((entry) => entry.property.name === name || sourceNameOf(entry) === name) ||
    extensionUsing(name) !== undefined
  return { extensionUsing, isTaken }
}

/** A name that another property has would be stored without any effect. */
function admittedAlias(
  typed: string,
  { extensionUsing, isTaken }: ReturnType<typeof namesBeside>,
): Result<PropertyName, ApplicationError> {
  return Result.flatMap(propertyNameFrom(typed, isTaken), (name) => {
    const extension = extensionUsing(name)
    // This must come before `isTaken`, which is also true for names used by extensions; the other
    // way round, the error would not say which extension uses the name.
    if (extension !== undefined) return Result.failure(usedByExtension(extension, name, isTaken))
    if (!isTaken(name)) return Result.success(name)
    const error = DomainTypeError.structural({ code: 'duplicatePropertyName', propertyName: name })
    return Result.failure(withFreeName(error, name, isTaken))
  })
}

function withAlias(type: OverlayDomainType, id: PropertyId, name: PropertyName | undefined): OverlayDomainType {
  // Returning the same object also covers clearing a name that was never stored, where both sides
  // are undefined.
  if (type.renamedInheritedProperties.get(id) === name) return type
  // An entry that gets a new name stays in the list, because setting an existing key of a Map
  // keeps its place. Only clearing drops it.
  const others = [...type.renamedInheritedProperties].filter(([other]) => other !== id || name !== undefined)
  const renamed = new Map(others)
  if (name !== undefined) renamed.set(id, name)
  return { ...type, renamedInheritedProperties: renamed }
}

const notInherited = (cause: {
  readonly kind: 'inheritedPropertyRenameUnavailable'
  readonly [member: string]: unknown
}): ApplicationError => typedValidationError({ code: 'renameInheritedPropertyNotInherited', cause })
