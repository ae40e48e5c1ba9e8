import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import {
  type AuthoredObjectSchema,
  type DeclaredProperties,
  type DomainTypeProperty,
  elementSchemaOf,
} from '#core/model/domain-types/properties/property-tree.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import { commitPackageMutation } from '#core/model/project/edits/package-command.ts'
import { updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { mapTypedValues, type TypedValue, typedValuesOf } from '#core/model/project/typed-values.ts'
import type { CanonicalDeclaration } from '#core/model/project/types/canonical-declarations.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { withRenamedProperties } from '#core/values/conditions/condition-evaluation.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping, toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { freeName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'
import { convertedValue } from '#core/values/types/converted-value.ts'
import type { DomainTypeCommand } from './command-input.ts'

type Revisions = { readonly before: Project; readonly after: Project }

/** The same edit of a type, after which conditions everywhere ask for what they have asked for before. */
export const keepingConditions =
  <Value>(command: DomainTypeCommand<Value>): DomainTypeCommand<Value> =>
  (context) =>
    Result.flatMap(command(context), (value) => {
      const { project: before, pkg } = context
      const after = Result.mapError(commitPackageMutation(before, pkg.id, value), toApplicationError)
      const followed = Result.flatMap(after, (edited) =>
        Result.map(withFollowingProperties({ before, after: edited }), (named) =>
          withConvertedConditions(before, named),
        ),
      )
      return Result.map(followed, (project) => ({ project, result: value.result }))
    })

/**
 * Conditions name the properties that they read. After an edit that gives properties other names, or local ones, this
 * writes the new names into the conditions of all declarations of the type.
 */
function withFollowingProperties(revisions: Revisions): Result<Project, ApplicationError> {
  let project = revisions.after
  for (const follow of stepsOfFollowing(revisions)) {
    const followed = follow(project)
    if (followed.kind === 'failure') return followed
    project = followed.value
  }
  return Result.success(project)
}

/** The same after an edit that names never refuse: whatever cannot follow stays as it is. */
export const withPropertiesThatCanFollow = (revisions: Revisions): Project =>
  stepsOfFollowing(revisions).reduce(
    (project, follow) => Result.valueOrUndefined(follow(project)) ?? project,
    revisions.after,
  )

const stepsOfFollowing = (revisions: Revisions) =>
  followingDeclarations(revisions).flatMap((declaration) =>
    [withKeptPlaces, withFollowingNames].map(
      (follow) => (project: Project) => followedDeclaration(project, declaration, follow),
    ),
  )

/** What others build on goes first: the names in its extensions follow from it. */
const followingDeclarations = (revisions: Revisions): readonly CanonicalDeclaration[] =>
  declarationsOfChangedTypes(revisions).toSorted((a, b) => a.ancestors.size - b.ancestors.size)

/** What a condition compares with a property changes its type with the property, as the values in the rows do. */
function withConvertedConditions(before: Project, after: Project): Project {
  const changed = new Set(
    declarationsOfChangedTypes({ before, after }).flatMap(({ pkg, domainType, resolution }) => {
      const { canonicalType } = resolution
      if (canonicalType === undefined) return []
      const now = after.getPackage(pkg.id)?.domainTypes.get(domainType.id)
      return changedTypesIn(domainType, now).map((id) => propertyKey(canonicalType, id))
    }),
  )
  if (changed.size === 0) return after
  return Array.from(after).reduce((project, pkg) => {
    const isChanged = ({ place, typeOf }: TypedValue): boolean =>
      (place.kind === 'propertyCondition' || place.kind === 'component') &&
      changed.has(propertyKey(after.typeIndex.rowTypeOf({ packageId: pkg.id, domainTypeId: place.typeId }), typeOf))
    if (!pkg.isEditable || !typedValuesOf(pkg.id, after).some(isChanged)) return project
    const converted = mapTypedValues(pkg, after, (typed) =>
      isChanged(typed) ? convertedValue(typed.value, typed.type) : typed.value,
    )
    return Result.unwrapInvariant(project.withReplacedPackage(converted), 'the project holds its packages')
  }, after)
}

type Schema = Pick<AuthoredObjectSchema, 'declared'>

/** Also of properties in the elements of lists. */
const changedTypesIn = (before: Schema, after: Schema | undefined): readonly PropertyId[] =>
  before.declared.toArray().flatMap(({ id, type }) => {
    const now = after?.declared.get(id)?.type
    if (now === undefined || now === type) return []
    const [elements, elementsNow] = [elementSchemaOf(type), elementSchemaOf(now)]
    return elements && elementsNow ? changedTypesIn(elements, elementsNow) : [id]
  })

const propertyKey = (type: PackageTypeKey, propertyId: string): string =>
  `${PackageTypeKey.toKeyString(type)}/${propertyId}`

/** As they were before the edit. */
export function declarationsOfChangedTypes({ before, after }: Revisions): readonly CanonicalDeclaration[] {
  const changed = Array.from(before).flatMap(({ id: packageId, domainTypes }) => {
    const edited = after.getPackage(packageId)?.domainTypes
    if (edited === undefined || edited === domainTypes) return []
    return domainTypes.toArray().flatMap((type) => {
      if (edited.get(type.id) === type) return []
      return [before.typeIndex.rowTypeOf({ packageId, domainTypeId: type.id })]
    })
  })
  return PackageTypeKey.distinct(changed).flatMap((type) => before.typeIndex.declarationsOfCanonicalType(type))
}

type Resolutions = { readonly before: DomainType; readonly was: ResolvedType; readonly now: ResolvedType }

/** The declaration is given as it was before the edit. */
function followedDeclaration(
  project: Project,
  { pkg: { id: packageId }, domainType: before, resolution }: CanonicalDeclaration,
  follow: (type: DomainType, resolutions: Resolutions) => DomainType,
): Result<Project, ApplicationError> {
  const pkg = project.getPackage(packageId)
  const present = pkg?.domainTypes.get(before.id)
  const now = pkg && project.typeIndex.resolvedTypeInPackage(pkg, before.id)?.resolved
  if (present === undefined || now === undefined) return Result.success(project)
  return withType(project, packageId, follow(present, { before, was: resolution.resolved, now }))
}

/** An own property that takes the place of an inherited one by its name gets the new name of that one. */
function withKeptPlaces(type: DomainType, { before, was, now }: Resolutions): DomainType {
  const newNames = new Map<PropertyId, PropertyName>()
  for (const { state, property } of was.properties.held()) {
    if (state !== 'replaced') continue
    const own = before.declared.find(({ name }) => name === property.name)
    const newName = now.properties.getResolvedById(property.id)?.property.name
    const isKept = own !== undefined && type.declared.get(own.id)?.name === own.name
    if (isKept && newName !== undefined && newName !== own.name) newNames.set(own.id, newName)
  }
  // Of two own properties with one name only the first would be read.
  const takenName = () =>
    Array.from(newNames).find(([, newName]) =>
      type.declared.some(({ id, name }) => name === newName && !newNames.has(id)),
    )
  for (let taken = takenName(); taken !== undefined; taken = takenName()) newNames.delete(taken[0])
  if (newNames.size === 0) return type
  const declared = type.declared.mapRevisions((property) =>
    withMembers(property, { name: newNames.get(property.id) ?? property.name }),
  )
  return withMembers(type, { declared })
}

const withFollowingNames = (type: DomainType, { before, was, now }: Resolutions): DomainType =>
  withMembers(type, {
    declared: withFollowingConditions(type.declared, before.declared, renamedProperties(was, now)),
  })

type Names = ReadonlyMap<string, string>

/** What the properties that had a name are called now, where that is another name. */
function renamedProperties(was: ResolvedType, now: ResolvedType): Names {
  const names = new Map<string, string>()
  for (const { id, name } of was.effectiveProperties.ordered) {
    const newName = now.properties.getResolvedById(id)?.property.name
    if (newName !== undefined && newName !== name) names.set(name, newName)
  }
  return names
}

/** A condition that the edit itself has written knows the new names already. */
const withFollowingConditions = (
  declared: DeclaredProperties,
  before: DeclaredProperties,
  names: Names,
): DeclaredProperties =>
  declared.mapRevisions((property) => {
    const known = before.get(property.id)
    if (known === undefined) return property
    const { requirement } = property
    return withFollowingElements(
      known.requirement === requirement
        ? withMembers(property, { requirement: withRenamedProperties(requirement, names) })
        : property,
      known,
    )
  })

/** Conditions in a list read the properties of its elements. */
function withFollowingElements(property: DomainTypeProperty, before: DomainTypeProperty): DomainTypeProperty {
  const schema = elementSchemaOf(property.type)
  const known = elementSchemaOf(before.type)
  if (schema === undefined || known === undefined || schema === known) return property
  const names = new Map(
    known.declared.toArray().flatMap(({ id, name }) => {
      const newName = schema.declared.get(id)?.name ?? name
      return newName === name ? [] : [[name, newName]]
    }),
  )
  const declared = withFollowingConditions(schema.declared, known.declared, names)
  if (declared === schema.declared) return property
  return {
    ...property,
    type: { kind: 'list', elementType: { kind: 'inlineElement', schema: { ...schema, declared } } },
  }
}

/** The project with the type as it is now, which a package that cannot be edited refuses. */
function withType(project: Project, packageId: PackageId, type: DomainType): Result<Project, ApplicationError> {
  const pkg = project.getPackage(packageId)
  const present = pkg?.domainTypes.get(type.id)
  if (pkg === undefined || present === type) return Result.success(project)
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') {
    const isRenamed = present?.declared.some(({ id, name }) => type.declared.get(id)?.name !== name)
    const code = isRenamed ? 'propertyName.replacedInReadOnly' : 'propertyName.readInReadOnly'
    return Result.failure(ApplicationErrorMapping.typedValidation('name', code, { ...pkg.toRef() }))
  }
  const edited = Result.flatMap(EditablePackage.updateDomainType(editable.value, type), (next) =>
    updateProjectPackage(project, packageId, next),
  )
  return Result.mapError(edited, toApplicationError)
}

type UsedNames = {
  readonly project: Project
  /** The declaration in which a property gets a name. */
  readonly resolved: ResolvedType
  readonly propertyId: PropertyId
}

/** The package whose extension of the type calls another property so. */
export const extensionNames = ({ project: { typeIndex }, resolved, propertyId }: UsedNames) => {
  const key = PackageTypeKey.toKeyString(resolved.host)
  const extensions = typeIndex
    .declarationsOfCanonicalType(typeIndex.rowTypeOf(resolved.host))
    .filter(({ ancestors }) => ancestors.has(key))
  return (name: string): PackageRef | undefined =>
    extensions
      .find(({ resolution }) => {
        const id = resolution.resolved.effectiveProperties.ordered.find((property) => property.name === name)?.id
        return id !== undefined && id !== propertyId && resolved.properties.getResolvedById(id)?.property.name !== name
      })
      ?.pkg.toRef()
}

/** The refusal of such a name, with the next one that nobody uses. */
export const usedByExtension = (
  extension: PackageRef,
  name: string,
  isTaken: (name: string) => boolean,
): ApplicationError =>
  ApplicationErrorMapping.typedValidation('name', 'propertyName.usedByExtension', {
    ...extension,
    name,
    suggestion: freeName(name, isTaken),
  })
