/*
 * Translates where a UI item takes a value from into a stored source, replacing names of types and
 * properties with ids. `uiValueSource` calls itself for the table and position of a table band,
 * and `slots` carries along whose property names are meant. It returns a record for each kind of
 * source: a type or property that isn't known is reported, and its name takes the place of the id.
 * Callers therefore don't have to handle a missing source.
 */
import type { TypeDefinition, UiSourceSpec } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import {
  findPropertyId,
  type PropertySlots,
  resolvePropertySlot,
  sortedNames,
} from '#cli/dsl/references/property-slots.ts'
import { entryOfType, slotsOfType } from '#cli/dsl/references/type-entries.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import type { UiActions } from './ui-targets.ts'

/** The component whose items are built. */
export type UiItemContext = {
  readonly context: BuildContext
  readonly typeName: string
  /** The part that the tokens of the component and its items share. */
  readonly componentToken: string
  readonly slots: PropertySlots
  readonly actions: UiActions
  /**
   * Shared and changed while the items of one component are built: each item adds its class name,
   * and later items are checked against it.
   */
  readonly seenClassNames: Set<string>
}

/** `slots` say what the names of properties mean, which is not always the component's own type. */
export function uiValueSource(
  site: UiItemContext,
  source: UiSourceSpec,
  componentClassName: string,
  slots = site.slots,
): StoredRecord {
  const { context } = site
  switch (source.kind) {
    case 'property':
      return {
        kind: source.kind,
        propertyId: uiPropertyId(context, slots, source.propertyName, componentClassName),
      }
    case 'inheritedProperty':
      // The id is already known, so no lookup takes place, and the stored kind is the same as for
      // a property found by name.
      return { kind: 'property', propertyId: source.propertyId }
    case 'literal':
      return { kind: source.kind, value: source.value }
    case 'foreignRow': {
      const { kind, type, rowId, propertyName } = source
      const slot = `UiSource.foreignRow of UI item "${componentClassName}"`
      // The property name is looked up in the foreign type, not in `slots`, since it belongs to
      // the row that is pointed at.
      const propertyId = resolvePropertySlot(context, slotsOfType(context, type), propertyName, slot)
      return { kind, sourceDomainTypeId: uiTypeId(context, type, componentClassName), rowId, propertyId }
    }
    case 'tableBand': {
      const { kind, type, table, position, edge } = source
      // Two sets of names can meet in one band. If a component of type A shows a band over a table
      // in type B, the names in `table` are read in B, but `position` is still read in A. Without
      // a `type`, both use the slots passed in.
      const tableSlots = type === undefined ? slots : slotsOfType(context, type)
      // The type id is stored only when a type was written, so its absence means that the table is
      // found through the surrounding slots.
      return {
        kind,
        ...(type !== undefined && { sourceDomainTypeId: uiTypeId(context, type, componentClassName) }),
        table: uiValueSource(site, table, componentClassName, tableSlots),
        position: uiValueSource(site, position, componentClassName, slots),
        edge,
      }
    }
    default:
      return assertNever(source)
  }
}

/** Types of other packages that items name have an overlay here. */
function uiTypeId(context: BuildContext, type: TypeDefinition, componentClassName: string): string {
  // The id is that of the entry in this package, so a type without an entry here is reported even
  // if its own package knows it.
  const entry = entryOfType(context, type)
  if (entry !== undefined) return entry.id
  const place = `UI item "${componentClassName}"`
  context.errors.push({ kind: 'domainTypeDefinitionNotRegistered', typeName: type.name, context: place })
  // The name fills the place of the id so that building can continue; the pushed error marks the
  // record as unusable.
  return type.name
}

function uiPropertyId(
  context: BuildContext,
  slots: PropertySlots,
  propertyName: string,
  componentClassName: string,
): string {
  const id = findPropertyId(slots, propertyName)
  if (id !== undefined) return id
  // Names the type from `slots` and not from the component, so the error points to the type whose
  // properties were searched.
  context.errors.push({
    kind: 'uiComponentUnknownProperty',
    typeName: slots.typeName,
    componentClassName,
    propertyName,
    declaredProperties: sortedNames(slots.declared),
    publishedProperties: sortedNames(slots.published),
  })
  return propertyName
}
