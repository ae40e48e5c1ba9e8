/*
 * Converts type definitions, local ones and overlays on types of other packages, into the records
 * that are stored. `delegatedActionsByHost` must run first, since `typeRecord` merges its result
 * with the actions a type declares itself. `typeRecord` then builds the members shared by both
 * kinds and adds the composite key for a local type or the source, transforms and renames for an
 * overlay. Property names are turned into ids through the slots of the type's entry.
 */
import { Bind } from '#cli/dsl/module/binding-makers.ts'
import type {
  ActionPropertyTransformSpec,
  DelegatedActionSpec,
  LocalTypeDefinition,
  OverlayTypeDefinition,
  PackageSpec,
} from '#cli/dsl/module/definition-types.ts'
import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import type { BuiltDomainType } from '#cli/dsl/records/built-package.ts'
import { type PropertySlots, resolvePropertySlot, slotsOfEntry } from '#cli/dsl/references/property-slots.ts'
import { entryOfType } from '#cli/dsl/references/type-entries.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { RESERVED_PROPERTY_NAME } from '#core/values/names/identifiers.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { displaysByName, propertyRecords, sortRecord } from './declared-properties.ts'
import { delegatedActionRecords } from './delegated-actions.ts'
import { storedDisplay } from './stored-values.ts'
import { argumentReader, invocationRecord, ownPropertyReader } from './transform-arguments.ts'

type ActionsByHost = ReadonlyMap<TypeEntry, ReadonlyMap<string, DelegatedActionSpec>>

/** The delegated actions that the package declares beside its types, by type and method name. */
export function delegatedActionsByHost(context: BuildContext, { delegatedActions = [] }: PackageSpec): ActionsByHost {
  // Keyed by entry rather than by type name, so that `typeRecord` finds the actions with the very
  // entry it is given.
  const byHost = new Map<TypeEntry, Map<string, DelegatedActionSpec>>()
  for (const { target, methodName, action } of delegatedActions) {
    const entry = entryOfType(context, target)
    // An action on an unknown type is reported and left out; the remaining ones are still
    // gathered.
    if (entry === undefined) {
      context.errors.push({
        kind: 'domainTypeDefinitionNotRegistered',
        typeName: target.name,
        context: `delegatedActions[${methodName}]`,
      })
    } else {
      // The inner map is created on the first action of a type. If two actions name the same type
      // and method, the later one replaces the earlier one.
      entryOf(byHost, entry, () => new Map()).set(methodName, action)
    }
  }
  return byHost
}

/** The stored form of a type; the entry keeps it for what is built after. */
export function typeRecord(context: BuildContext, entry: TypeEntry, byHost: ActionsByHost): BuiltDomainType {
  const { def, id, name, singleEntry } = entry
  const { properties = {}, localizedProperties, localizedDisplay: written, delegatedActions = {}, sort } = def.spec
  const slots = slotsOfEntry(entry)
  const isLocal = def.kind === 'localDomainType'
  const displays = displaysByName(context, { scope: name, properties, hasIdDisplay: isLocal }, localizedProperties)
  const localizedDisplay = storedDisplay(context, written, `domainTypes.${name}.localizedDisplay`)
  // Displays are gathered in one map by property name, with the id's under the reserved name. It
  // is taken out here for local types, which alone are asked to have one.
  const idLocalizedDisplay = isLocal ? displays.get(RESERVED_PROPERTY_NAME) : undefined
  // Actions declared beside the type come last, so they replace an action of the same method name
  // in the type's own spec. With `open` in both places, the package-level one is stored.
  const actions = new Map([...Object.entries(delegatedActions), ...(byHost.get(entry) ?? [])])
  const common = {
    id,
    name,
    ...(localizedDisplay !== undefined && { localizedDisplay }),
    ...(idLocalizedDisplay !== undefined && { idLocalizedDisplay }),
    declared: propertyRecords(context, { scope: name, properties, idByName: entry.propertyIdByName, displays }),
    singleEntry,
    delegatedActions: delegatedActionRecords(context, actions, slots),
    sort: sortRecord(context, slots, sort),
  }
  // The discriminating `isLocal` constant also narrows `def`, so each branch passes the definition
  // kind its helper requires.
  const dto: BuiltDomainType = isLocal
    ? { kind: 'local', ...common, compositeKey: keyMembers(context, slots, def) }
    : { kind: 'overlay', ...common, ...overlayMembers(context, def, slots) }
  // `actionsOfUiTarget` reads the declared actions from `entry.dto`. Type records must therefore
  // be built before UI components, or buttons find no declared methods on the type.
  entry.dto = dto
  return dto
}

/**
 * A local type without a composite key stores null, not an absent member. The ids keep the order
 * in which the key's members were written.
 */
const keyMembers = (context: BuildContext, slots: PropertySlots, { spec }: LocalTypeDefinition) =>
  spec.compositeKey?.map((member) => resolvePropertySlot(context, slots, member, 'compositeKey member')) ?? null

function overlayMembers(context: BuildContext, { source, spec }: OverlayTypeDefinition, slots: PropertySlots) {
  const { directSourcePackageId: packageId, directSourceTypeId: domainTypeId } = source.source
  // An overlay that says nothing about its key inherits it, which is stored as a mode of its own
  // rather than as null.
  const { compositeKey = { kind: 'inherit' }, renamedInheritedProperties = {}, actionPropertyTransforms = [] } = spec
  // The transforms may be written as a function, which receives the maker of own-property
  // bindings; it is called once here and treated like a plain list from then on.
  const transforms =
    typeof actionPropertyTransforms === 'function'
      ? actionPropertyTransforms(Bind.ownProperty)
      : actionPropertyTransforms
  // With `override` the stored mode carries the resolved member ids, otherwise just its kind. In
  // the renames the key is an inherited property's name and becomes an id, while the alias stays
  // as written.
  return {
    source: { packageId, domainTypeId },
    actionPropertyTransforms: transforms.map((transform, index) =>
      actionPropertyTransform(context, transform, index, slots),
    ),
    compositeKeyMode:
      compositeKey.kind === 'override'
        ? {
            kind: compositeKey.kind,
            members: compositeKey.members.map((member) =>
              resolvePropertySlot(context, slots, member, 'compositeKey member'),
            ),
          }
        : { kind: compositeKey.kind },
    renamedInheritedProperties: Object.fromEntries(
      Object.entries(renamedInheritedProperties).map(([name, alias]) => [
        resolvePropertySlot(context, slots, name, 'renamedInheritedProperties key'),
        alias,
      ]),
    ),
  }
}

/**
 * Builds one transform that supplies a property of the overlay. The mode is `replace` unless
 * written otherwise. Arguments may be fixed values, placeholders, nested transforms or properties
 * of the same row; any other kind is refused by `invocationRecord`.
 */
function actionPropertyTransform(
  context: BuildContext,
  { targetProperty, mode = 'replace', invocation }: ActionPropertyTransformSpec,
  index: number,
  slots: PropertySlots,
): StoredRecord {
  // The index tells apart entries that use the same transform on the same property. The third one,
  // at index 2, starts with `actionPropertyTransforms[2]`.
  const label = `actionPropertyTransforms[${index}] (${invocation.transformName} → ${targetProperty})`
  const readSource = argumentReader(context, ownPropertyReader(context, slots))
  return {
    targetPropertyId: resolvePropertySlot(context, slots, targetProperty, `${label} targetProperty`),
    mode,
    invocation: invocationRecord(context, invocation, `overlay[${slots.typeName}].${label}`, readSource),
  }
}
