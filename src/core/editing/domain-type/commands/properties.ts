/*
 * Builds the commands that add, change, reorder and remove properties of a type or of the elements
 * in its lists, and that clear values without a declaration. A command gets the package with its
 * project and gives an edit or an error. Adding and changing share one path: the schema is found,
 * raw input is read, names and binding are checked, and only then is the schema edited. What the
 * checks know about names depends on the owner, since a type can inherit properties and elements
 * cannot. A new type for a property also converts stored values across the project, which needs
 * the edited declaration to be committed first.
 */
import { withChangedPackages } from '#core/editing/packages/changed-packages.ts'
import type { Language } from '#core/messages/language.ts'
import { computeLocalizedDisplayEntry, lettersOf } from '#core/messages/localized-entry.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import {
  addProperty,
  editElementSchema,
  reorderProperties,
  replaceProperty,
} from '#core/model/domain-types/domain-type-edits.ts'
import { DomainTypeError, type DomainTypeStructuralError } from '#core/model/domain-types/domain-type-error.ts'
import { IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import {
  BindingHintPolicy,
  type PropertyRole,
  typeRefusalError,
} from '#core/model/domain-types/properties/binding-hint-policy.ts'
import {
  findReorderEffectiveNameConflict,
  findReplacedByName,
  hasInheritedId,
  holdsAppliedAliasNamed,
  hostEditablePropertyIds,
  sourceNameOf,
} from '#core/model/domain-types/properties/held-properties.ts'
import {
  type AuthoredObjectSchema,
  type DomainPropertyType,
  DomainTypeProperty,
  elementSchemaOf,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import {
  authoringPropertyTypeInput,
  type PropertyTypeInput,
} from '#core/model/domain-types/properties/property-type-input.ts'
import { commitPackageMutation, type PackageCommandContext } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { withChangedMember, withChangedMemberOf, withChangedValues } from '#core/validation/deletion/changed-values.ts'
import { removePropertyFromPackage, withoutOldValues } from '#core/validation/deletion/remove-property.ts'
import { withChangedRecords } from '#core/validation/types/record-values.ts'
import { storedRowTypes } from '#core/validation/types/unsent-rows.ts'
import { type ListChange, withListChange } from '#core/values/collections/list-change.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import {
  type MappableError,
  restoreFailureToApplicationError,
  toApplicationError,
} from '#core/values/errors/application-error-mapping.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { freeName, suggestedPropertyName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'
import { convertedCell } from '#core/values/types/converted-value.ts'
import { LocalizedDisplay, type LocalizedDisplayDto } from '#core/values/types/localized-display.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import {
  type DomainTypeCommand,
  propertyNameFrom,
  requireEditable,
  resolvedTypeOf,
  withDomainType,
  withFreeName,
} from './command-input.ts'
import { extensionNames, keepingConditions, usedByExtension } from './follow-property-names.ts'

/** Whose properties are edited. */
export type PropertyOwner = {
  readonly typeId: DomainTypeId
  /** Down to the list whose elements have the properties; absent for those of the type itself. */
  readonly propertyPath?: readonly [PropertyId, ...PropertyId[]]
}

type NameChange = {
  readonly name: string
  /** Somebody has agreed that an inherited property of that name goes. */
  readonly replacesInherited?: boolean
}

/** What is left out begins so that nothing is wrong with it: an optional text that is bound to nothing. */
export type NewProperty = NameChange & {
  readonly id: PropertyId
  readonly type?: PropertyTypeInput
  readonly requirement?: Requirement
  /**
   * A choice made outright, which is refused if the type or the role of the property does not
   * allow it. preferredHint is only a wish and gives way to a hint that is allowed.
   */
  readonly bindingHint?: BindingHint
  readonly preferredHint?: BindingHint
  readonly localizedDisplay?: LocalizedDisplayDto
  /** The name is a title in this language: people go on reading it, and the game's code gets the nearest free name. */
  readonly titleLanguage?: Language
}

/** Absent members stay. */
export type PropertyUpdate = Partial<NameChange> & {
  /** What it leaves open stays when the kind does: the values of a choice, a target, the properties of elements. */
  readonly type?: PropertyTypeInput
  /**
   * Given as before and after, so that the difference can be applied to values that have changed
   * meanwhile: from a, b to b, c turns a present a, b, d into b, d, c.
   */
  readonly enumValues?: ListChange<string>
  readonly requirement?: Requirement
  /**
   * When absent, the present hint stays as long as the new type can carry it, and otherwise gives
   * way without an error.
   */
  readonly bindingHint?: BindingHint
  /** For a property that is bound to nothing, as far as its type allows it: nobody there chooses the binding. */
  readonly preferredHint?: BindingHint
  /** Texts that change; a blank one is taken away. */
  readonly localizedDisplay?: LocalizedDisplayDto
}

export const addPropertyInPackage =
  ({ property: given, ...owner }: PropertyOwner & { readonly property: NewProperty }): DomainTypeCommand<PropertyId> =>
  (context) =>
    editProperties(context, owner, given.id, (schema, names) => {
      // Has to come first: it may replace the typed title by a name for the code and a label, and
      // the checks below are meant for that name.
      const titled = withNameOfTitle(given, names)
      if (titled.kind === 'failure') return titled
      const property = titled.value
      // Raw input is read before anything is checked against the schema, because the hint depends
      // on the type and the errors further down need a valid name.
      const input = Result.combine({
        name: () => propertyNameFrom(property.name, names.isTaken),
        type: () => propertyTypeFrom(property.type ?? PropertyType.primitive('string')),
        localizedDisplay: () => displayFrom(LocalizedDisplay.empty, property.localizedDisplay),
      })
      return Result.flatMap(input, ({ name, type, localizedDisplay }) => {
        const role = roleOf(schema, property.id)
        const { id, requirement = Requirement.never() } = property
        // Only a missing hint is fitted. A localizedString without one gets assetDelivery; the
        // same type with an explicit none goes on unchanged to admitHint and is refused there.
        const bindingHint = property.bindingHint ?? fittingHint(type, role, property.preferredHint ?? 'none')
        const created = Result.combine({
          // These two checks know about inherited properties, which the schema itself does not
          // declare. Errors from creating and adding the property go through mapped, which adds a
          // free name where a name is the trouble.
          id: () => names.admitId(id),
          name: () => names.admit(name, property),
          hint: () => admitHint({ type, bindingHint, name }, role),
          property: () =>
            mapped(
              DomainTypeProperty.create({ id, name, type, requirement, bindingHint, localizedDisplay }),
              name,
              names,
            ),
        })
        return Result.flatMap(created, (checked) => mapped(addProperty(schema, checked.property), name, names))
      })
    })

/** Refuses a title that another property has already: nobody could tell the two apart. */
function withNameOfTitle(property: NewProperty, names: PropertyNames): Result<NewProperty, ApplicationError> {
  const { titleLanguage: language } = property
  if (language === undefined) return Result.success(property)
  const title = property.name.trim()
  const isShown = (text: string) =>
    names.others.some((other) => lettersOf(titleOf(other, language)) === lettersOf(text))
  if (isShown(title)) {
    // The suggestion is a title again and not a name in code, so that the search goes by what is
    // shown: for Needed level it begins with Needed level 2.
    const context = { propertyName: title, shownName: title, suggestion: freeName(`${title} 2`, isShown) }
    return Result.failure(typedValidationError({ field: 'name', code: 'inheritedPropertyReplaced', context }))
  }
  // C# allows no member that is called like its class.
  const isTaken = (name: string) => names.isTaken(name) || name === lowerFirst(names.ownerName)
  // A title from which no name can be made falls back to column. In a type Item, the title Item
  // leads to item, which counts as taken here, and so to item2.
  const name = freeName(suggestedPropertyName(title) ?? 'column', isTaken)
  // A title that serves as name unchanged gets no label, since titleOf shows the name wherever a
  // label is missing.
  return Result.success(
    name === title ? { ...property, name } : { ...property, name, localizedDisplay: { [language]: { label: title } } },
  )
}

/**
 * Falls back to the name, so that properties without texts take part when titles are compared: a
 * title price clashes with a property that is merely called price.
 */
const titleOf = ({ name, localizedDisplay }: Titled, language: Language): string =>
  computeLocalizedDisplayEntry(localizedDisplay.texts, language)?.label ?? name

/**
 * The wrapper keeps conditions in step that read the property by its name, so that renaming kind
 * to rarity does not leave a requirement looking for kind. Inside, the declaration is edited
 * first, and stored values follow only if a type was given.
 */
export const updatePropertyInPackage = ({
  propertyId,
  update,
  language = 'en',
  ...owner
}: PropertyOwner & {
  readonly propertyId: PropertyId
  readonly update: PropertyUpdate
  /** In which texts are meant that had no language so far. */
  readonly language?: Language
}): DomainTypeCommand<PropertyId> =>
  keepingConditions((context) => {
    const edited = editProperties(context, owner, propertyId, (schema, names) => {
      // Looks among the properties that the schema declares itself. An inherited one is not found,
      // although the resolved type has it, and neither is one that has been removed meanwhile.
      const current = schema.declared.get(propertyId)
      if (current === undefined) return Result.failure(ApplicationError.notFound('Property', propertyId))
      const input = Result.combine({
        localizedDisplay: () => displayFrom(current.localizedDisplay, update.localizedDisplay),
        name: () =>
          update.name === undefined ? Result.success(current.name) : propertyNameFrom(update.name, names.isTaken),
        type: () => changedType(current, update),
      })
      return Result.flatMap(input, ({ name, type, localizedDisplay }) => {
        const role = roleOf(schema, propertyId)
        const { requirement = current.requirement } = update
        // The preferred hint counts only for a property that is bound to nothing; a binding that
        // exists goes before it. Either one is then fitted to the new type, so that a property at
        // none that becomes a localizedString moves to assetDelivery.
        const present = current.bindingHint === 'none' ? (update.preferredHint ?? 'none') : current.bindingHint
        const bindingHint = update.bindingHint ?? fittingHint(type, role, present)
        const checked = Result.combine({
          // A name that stays is not admitted again. Otherwise a clash that is in the project
          // already, or a replacement that was agreed to earlier, could block an edit of something
          // else.
          name: () => (name === current.name ? Result.success() : names.admit(name, update)),
          // Only a hint from the update can be refused; without one, fittingHint has made the
          // choice already.
          hint: () => (update.bindingHint ? admitHint({ type, bindingHint, name }, role) : Result.success()),
        })
        const definition = { name, type, requirement, bindingHint, localizedDisplay }
        return Result.flatMap(checked, () =>
          mapped(replaceProperty(schema, DomainTypeProperty.withDefinition(current, definition)), name, names),
        )
      })
    })
    // Without a new type the stored values keep their form, and the plain edit is enough.
    if (update.type === undefined) return edited
    return Result.flatMap(edited, (outcome) => {
      const { project, pkg } = context
      // Committed here because the conversion reads the new type from the project and goes through
      // the rows of its packages. The outcome then carries a whole project in place of an edit of
      // one package.
      const after = Result.mapError(commitPackageMutation(project, pkg.id, outcome), toApplicationError)
      return Result.map(after, (changed) => ({
        project: withReadableValues(changed, pkg.id, { ...owner, propertyId, language }),
        result: outcome.result,
      }))
    })
  })

/** Takes the values of all packages along into the new type, also in records of it. What cannot be converted stays, and is told. */
function withReadableValues(
  project: Project,
  packageId: PackageId,
  { typeId, propertyPath, propertyId, language }: PropertyOwner & ConvertedProperty,
): Project {
  // Splits the way to the property into the cell of a row and the steps inside it. With the path
  // rewards and the property count, first is rewards and further is count; without a path, first
  // is the property and further is empty. The default is there for the type checker, as the list
  // has at least one member.
  const [first = propertyId, ...further] = [...(propertyPath ?? []), propertyId]
  const top = project.getPackage(packageId)?.domainTypes.get(typeId)?.declared.get(first)?.type
  // Goes down from list to list. If a step is no list of elements, or its property is missing, the
  // type is undefined and the project is given back unchanged.
  const type = further.reduce((list, id) => list && elementSchemaOf(list)?.declared.get(id)?.type, top)
  if (type === undefined) return project
  // Both passes below go by this key and not by that of the edited declaration, because rows and
  // records are matched by the type to which they belong.
  const rowType = project.typeIndex.rowTypeOf({ packageId, domainTypeId: typeId })
  const convert = (value: StaticValue) => convertedCell(value, type, language)
  // Other packages can hold rows of the type or changes of its rows. If only the edited package
  // were converted, their values would keep the old form.
  return withChangedPackages(project, (own) => {
    // The first pass takes the cells of rows. For a property of elements the cell holds the whole
    // list, so that only the member at the end of the steps is converted and the rest of each
    // element stays.
    const inCells = withChangedValues(own, rowType, first, (value) =>
      further.length === 0 ? convert(value) : withChangedMember(value, further, convert),
    )
    // The second pass looks for records of the type inside the rows that a package stores, and
    // starts from the outcome of the first so that neither is lost. It needs the full path, since
    // a record holds the first property as a member, whereas the first pass has already opened
    // that cell.
    return storedRowTypes({ pkg: own }).reduce(
      (edited, holdingType) =>
        withChangedRecords(edited, holdingType, project, (record, recordType) =>
          PackageTypeKey.equals(recordType, rowType)
            ? withChangedMemberOf(record, [first, ...further], convert)
            : record,
        ),
      inCells,
    )
  })
}

type ConvertedProperty = { readonly propertyId: PropertyId; readonly language: Language }

/** Properties that the order does not name follow their former neighbour. */
export const reorderPropertiesInPackage =
  ({
    newOrder,
    typeId,
    propertyPath,
  }: PropertyOwner & { readonly newOrder: readonly PropertyId[] }): DomainTypeCommand =>
  (context) => {
    const edited = withDomainType(context.pkg, typeId, (type): Result<DomainType, ApplicationError> => {
      // Elements inherit nothing, so that a new order cannot bring them into conflict with another
      // package, and the resolved type is not needed.
      if (propertyPath !== undefined) {
        return editElements(type, propertyPath, (schema) => Result.success(reorderProperties(schema, newOrder)))
      }
      const { properties } = resolvedTypeOf(context, typeId)
      const reordered = reorderProperties(type, newOrder, hostEditablePropertyIds(properties))
      // In a type that builds on another, the order can decide which names apply in the end. The
      // clash is therefore looked for among the resolved properties, with the declarations in
      // their new order.
      const propertyName = findReorderEffectiveNameConflict(properties, [...reordered.declared.keys()])
      // The comparison by identity lets an order without effect pass even if a clash is there
      // already; only an order that moves something is refused for it.
      if (reordered === type || propertyName === undefined) return Result.success(reordered)
      const error = DomainTypeError.structural({ code: 'duplicatePropertyName', propertyName })
      return Result.failure(toApplicationError(error))
    })
    return Result.map(edited, (edit) => ({ edit, result: undefined }))
  }

/** The rows of the package lose its values. */
export const removePropertyInPackage =
  ({ propertyId, ...owner }: PropertyOwner & { readonly propertyId: PropertyId }): DomainTypeCommand =>
  ({ pkg, project }) =>
    Result.flatMap(requireEditable(pkg), (editable) => {
      // More than the declaration goes: a key of price and kind continues with kind alone, and a
      // sort by price is left without a key.
      const removed = removePropertyFromPackage({ project, pkg: editable, propertyId, ...owner })
      return Result.map(Result.mapError(removed, toApplicationError), (edit) => ({ edit, result: undefined }))
    })

/** Values of properties that no declaration has any more keep the rows of the type from being sent. */
export const removeOldValuesInPackage =
  (type: PackageTypeKey): DomainTypeCommand =>
  ({ pkg, project }) =>
    Result.map(requireEditable(pkg), (editable) => ({
      edit: withoutOldValues({ project, pkg: editable, rowType: project.typeIndex.rowTypeOf(type) }),
      result: undefined,
    }))

type Titled = Pick<DomainTypeProperty, 'name' | 'localizedDisplay'>

/**
 * What an edit has to know about the names around a property, in the same form for types and for
 * elements. isTaken only answers and also guides suggestions, while admitId and admit refuse.
 */
type PropertyNames = {
  readonly ownerName: DomainTypeName
  readonly others: readonly Titled[]
  readonly isTaken: (name: string) => boolean
  readonly admitId: (id: PropertyId) => Result<undefined, ApplicationError>
  /** Refuses what would take the local name or the place of an inherited property. */
  readonly admit: (name: PropertyName, change: Partial<NameChange>) => Result<undefined, ApplicationError>
}

/**
 * Generic, so that an edit gives back the kind of schema that it was given. One and the same edit
 * can then serve a whole type and the elements of a list, and the outcome fits where the schema
 * came from.
 */
type SchemaEdit = <Schema extends DomainType | InlineElementSchema>(
  schema: Schema,
  names: PropertyNames,
) => Result<Schema, ApplicationError>

function editProperties(
  context: PackageCommandContext,
  { typeId, propertyPath }: PropertyOwner,
  propertyId: PropertyId,
  edit: SchemaEdit,
): ReturnType<DomainTypeCommand<PropertyId>> {
  // For the type itself the names come from the resolved type, which includes inherited
  // properties. For elements they are made inside the callback, since the schema is known only
  // once the path has been followed.
  const edited = withDomainType(context.pkg, typeId, (type) =>
    propertyPath === undefined
      ? edit(type, namesOfType(resolvedTypeOf(context, typeId), propertyId, context.project))
      : editElements(type, propertyPath, (schema) => edit(schema, namesOfElements(schema, propertyId))),
  )
  return Result.map(edited, (edit) => ({ edit, result: propertyId }))
}

/**
 * Errors of the callback are application errors already, while a path that leads nowhere gives an
 * error of the model. Both may be notFound; the member entity tells them apart, so that only the
 * latter is translated.
 */
const editElements = (
  type: DomainType,
  propertyPath: readonly [PropertyId, ...PropertyId[]],
  edit: (schema: InlineElementSchema) => Result<InlineElementSchema, ApplicationError>,
): Result<DomainType, ApplicationError> =>
  Result.mapError(editElementSchema(type, propertyPath, edit), (error) =>
    error.kind === 'notFound' && 'entity' in error ? toApplicationError(error) : error,
  )

/** The property itself takes no name away from itself. */
const namesOfElements = ({ name: ownerName, declared }: AuthoredObjectSchema, own: PropertyId): PropertyNames => ({
  ownerName,
  others: [...declared.values()].filter(({ id }) => id !== own),
  // Reserved names count as taken, so that a suggestion never ends up on one of them.
  isTaken: (name) =>
    DomainTypeProperty.isReservedName(name) ||
    declared.some((property) => property.name === name && property.id !== own),
  // There are no inherited properties here that could be replaced. A name that the list has
  // already comes back as an error of the edit itself, and gets its suggestion in mapped.
  admitId: () => Result.success(),
  admit: () => Result.success(),
})

function namesOfType(resolved: ResolvedType, own: PropertyId, project: Project): PropertyNames {
  const { name: ownerName, kind, properties } = resolved
  // Includes inherited properties. The property being edited is left out, so that the suggestion
  // for Price can be price when it is price that is edited.
  const others = properties.held().filter(({ property }) => property.id !== own)
  const extensionUsing = extensionNames({ project, resolved, propertyId: own })
  // A name is taken under which a property is known here, under which it is known at its source,
  // or which an extension uses. If note is called remark here, both are taken: a suggestion of
  // note would only lead to the next refusal.
  const isTaken = (name: string) =>
    others.some((entry) => entry.property.name === name || sourceNameOf(entry) === name) ||
    extensionUsing(name) !== undefined
  return {
    ownerName,
    others: others.map(({ property }) => property),
    isTaken,
    // Consent does not help with an ID: replacesInherited speaks of names, and an ID that is
    // inherited stays refused.
    admitId: (id) =>
      hasInheritedId(properties, id)
        ? Result.failure(
            toApplicationError(DomainTypeError.structural({ code: 'duplicatePropertyId', propertyId: id })),
          )
        : Result.success(),
    // The order of the checks matters. A name in use by an extension is refused for local types
    // too, so that this comes before they are let through. An alias that applies here is refused
    // even with consent. What remains is the name of an inherited property, which is refused until
    // somebody has agreed.
    admit(name, { replacesInherited = false }) {
      const extension = extensionUsing(name)
      if (extension !== undefined) return Result.failure(usedByExtension(extension, name, isTaken))
      if (kind === 'local') return Result.success()
      if (holdsAppliedAliasNamed(properties, name)) {
        const error = DomainTypeError.structural({ code: 'duplicatePropertyName', propertyName: name })
        return Result.failure(withFreeName(error, name, isTaken))
      }
      const replaced = replacesInherited ? undefined : findReplacedByName(properties, name)
      if (replaced === undefined) return Result.success()
      // The shown name can differ from the one asked for: a wish for note can meet the property
      // that is called remark here, and people need to read the name they know.
      const context = { propertyName: name, shownName: replaced.property.name, suggestion: freeName(name, isTaken) }
      return Result.failure(typedValidationError({ field: 'name', code: 'inheritedPropertyReplaced', context }))
    },
  }
}

/**
 * Adds a free name to the errors that another name would solve; others are passed on without one.
 * The first structural error decides. For a reserved name the search starts from the owner, so
 * that id in a type Item leads to itemId.
 */
function mapped<T>(
  result: Result<T, MappableError>,
  name: PropertyName,
  { isTaken, ownerName }: PropertyNames,
): Result<T, ApplicationError> {
  if (result.kind === 'success') return result
  const { error } = result
  const code = error.kind === 'invalidDomainTypeStructure' ? error.errors[0]?.code : undefined
  if (code === 'duplicatePropertyName') return Result.failure(withFreeName(error, name, isTaken))
  return Result.failure(
    code === 'reservedPropertyName'
      ? withFreeName(error, name, isTaken, `${lowerFirst(ownerName)}Id`)
      : toApplicationError(error),
  )
}

/**
 * New properties start from the empty texts and changed ones from their present texts, so that a
 * text that the change does not mention stays. Without changes the texts remain as they are.
 */
const displayFrom = (
  current: LocalizedDisplay,
  changes: LocalizedDisplayDto = {},
): Result<LocalizedDisplay, ApplicationError> => Result.mapError(current.withTexts(changes), toApplicationError)

/**
 * The present type is handed over only for a change, and fills in what the input leaves open: a
 * choice without values that becomes a list keeps its values.
 */
const propertyTypeFrom = (
  input: PropertyTypeInput,
  current?: DomainPropertyType,
): Result<DomainPropertyType, ApplicationError> =>
  Result.mapError(authoringPropertyTypeInput(input, current), restoreFailureToApplicationError)

function changedType(
  { id, type: current }: DomainTypeProperty,
  { type: input, enumValues }: PropertyUpdate,
): Result<DomainPropertyType, ApplicationError> {
  // The new type comes first and the change of values is applied on top, so that one update can
  // turn a choice into a list and change its values as well.
  const type = input === undefined ? Result.success(current) : propertyTypeFrom(input, current)
  if (enumValues === undefined || type.kind === 'failure') return type
  const element = type.value.kind === 'list' ? type.value.elementType : type.value
  // Somebody has given the property another type meanwhile.
  if (element.kind !== 'enum') return Result.failure(ApplicationError.notFound('Property', id))
  // The values stand in the type itself or, where several can be chosen, in the elements of a
  // list. The difference is applied there, and the list is put back around it.
  const changed = PropertyType.enum(withListChange(element.values, enumValues))
  return Result.success(type.value.kind === 'list' ? { kind: 'list', elementType: changed } : changed)
}

/**
 * Only a whole type has a member called kind, which tells it from the schema of elements. Each has
 * its own key, and membership in that key limits which bindings are possible.
 */
const roleOf = (schema: DomainType | InlineElementSchema, propertyId: PropertyId): PropertyRole =>
  'kind' in schema
    ? BindingHintPolicy.roleInDomainType(propertyId, IdentitySpec.authored(schema).compositeKey)
    : BindingHintPolicy.roleInElement(propertyId, schema.elementKey)

/** Designers choose a type first; what cannot carry it is not their fault. */
function fittingHint(type: PropertyType, role: PropertyRole, present: BindingHint): BindingHint {
  // The order of the allowed hints is also the order of preference, since the first one steps in
  // for a hint that does not fit. If none is allowed, the present one stays.
  const allowed = BindingHintPolicy.allowedHints(type, role)
  return allowed.includes(present) ? present : (allowed[0] ?? present)
}

type HintChoice = Pick<DomainTypeProperty, 'type' | 'bindingHint' | 'name'>

/**
 * An entry for each role is demanded by the type, so that a new role does not compile without a
 * decision here. The entries do not check anything themselves, as they are asked only after the
 * policy has said no. For an ordinary property there is no refusal of this kind, and the check of
 * the type alone decides.
 */
const ROLE_REFUSALS: Readonly<Record<PropertyRole, (property: HintChoice) => DomainTypeStructuralError | undefined>> = {
  ordinary: () => undefined,
  compositeKeyMember: ({ name }) => ({ code: 'compositeKeyMemberHintUnsupported', propertyName: name }),
  elementProperty: ({ name, bindingHint }) => ({
    code: 'elementPropertyHintUnsupported',
    propertyName: name,
    bindingHint,
  }),
  elementKeyMember: ({ name }) => ({ code: 'elementKeyMemberHintNotMasterData', propertyName: name }),
}

function admitHint(property: HintChoice, role: PropertyRole): Result<undefined, ApplicationError> {
  const { type, bindingHint, name } = property
  // The type is asked before the role, so that a hint that fails on both counts is reported for
  // its type. The role is looked at only when the type has no objection.
  const refusal =
    typeRefusalError(type, bindingHint, name) ??
    (BindingHintPolicy.allows(property, role) ? undefined : ROLE_REFUSALS[role](property))
  return refusal === undefined
    ? Result.success()
    : Result.failure(toApplicationError(DomainTypeError.structural(refusal)))
}
