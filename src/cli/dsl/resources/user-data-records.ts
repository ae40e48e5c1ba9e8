/*
 * Turns a planned user data resource into the record that is stored for it. Mounts become paths,
 * and the linked master and the named properties become ids. Bindings end up in two lists: the
 * plain field bindings followed by the decoders, and the projections that mark rows. Decoders and
 * projections resolve the mount of their target type and look up property names in the slots of
 * that type or of a list's elements. Master data must be planned beforehand, because the name of
 * the existence property may have to be looked up on the mount of a linked master.
 */
import type { TypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltResource } from '#cli/dsl/records/built-package.ts'
import { resolveMount, slotsOfTarget } from '#cli/dsl/references/mounts.ts'
import { type PropertySlots, resolvePropertySlot } from '#cli/dsl/references/property-slots.ts'
import { resolveResourceReference } from '#cli/dsl/references/resource-references.ts'
import { isListTarget, slotsOfType } from '#cli/dsl/references/type-entries.ts'
import { elementSlotsOf } from '#cli/dsl/types/record-shapes.ts'
import { storedValue } from '#cli/dsl/types/stored-values.ts'
import { invocationRecord, ownValueReader } from '#cli/dsl/types/transform-arguments.ts'
import { PROPERTY_ID_PREFIX, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import type { PlannedMasterData, PlannedUserData } from './plan-resources.ts'
import { userDataBindings } from './value-bindings.ts'

/**
 * The map is keyed by definition object, so a linked master is found there only if it is the same
 * object that was planned.
 */
export function userDataResourceRecord(
  context: BuildContext,
  resource: PlannedUserData,
  masterData: ReadonlyMap<PlannedMasterData['definition'], PlannedMasterData>,
): BuiltResource {
  const { definition, id, location, parent, semanticMountName } = resource
  const { mount, linkedMaster, bindings, domainPropertyBindings, existenceProperty } = definition.spec
  const place = `userDataResource[${id}]`
  const site = { context, resource }
  // An object is resolved to the id of its resource; an id written directly is stored as it
  // stands.
  const linkedId =
    typeof linkedMaster === 'object'
      ? resolveResourceReference(context, linkedMaster, `${place}.linkedMaster`).resourceId
      : linkedMaster
  // For a list the host is mounted, so ownMountPath never points at the list itself.
  const mountedType = mount && (isListTarget(mount) ? mount.host : mount)
  const existencePropertyId =
    existenceProperty && existencePropertyIdOf(context, resource, masterData, existenceProperty, place)
  const projections = projectionBindings(context, resource, place)
  const dto = {
    id,
    location,
    ...(mountedType !== undefined && {
      ownMountPath: resolveMount(context, mountedType, `${place}.mount`).mountPath,
    }),
    ...(linkedId !== undefined && { linkedMasterResourceId: linkedId }),
    declaredBindings: [
      ...userDataBindings(site, bindings),
      ...userDataBindings(site, domainPropertyBindings),
      ...decoderBindings(context, resource, place),
    ],
    ...(existencePropertyId && { existencePropertyId }),
    ...(projections.length > 0 && { projectionBindings: projections }),
  }
  return { dto, parent, ...(semanticMountName !== undefined && { _semanticMountName: semanticMountName }) }
}

/** Names mean what they mean on the nearest mount: of the resource, of those above it, or of its master data. */
function existencePropertyIdOf(
  context: BuildContext,
  resource: PlannedUserData,
  masterData: ReadonlyMap<PlannedMasterData['definition'], PlannedMasterData>,
  written: string,
  place: string,
): string {
  // Such text is an id already. It is returned without a lookup and so works even where nothing is
  // mounted, but it is not checked against a mount either.
  if (written === RESERVED_ID || written.startsWith(PROPERTY_ID_PREFIX)) return written
  // Nearest first, from the resource itself up to its root.
  const lineage = [resource, ...resource.ancestors]
  // For each resource of the lineage in turn: its linked master, then the ancestors of that
  // master. A master linked by id is passed over, since the map can only be searched by
  // definition.
  const linked = lineage.flatMap(({ definition: { spec } }) => {
    const master = typeof spec.linkedMaster === 'object' ? masterData.get(spec.linkedMaster) : undefined
    return master === undefined ? [] : [master, ...master.ancestors]
  })
  // Player data on a list belongs to the rows that hold it.
  const ownMount = lineage.map(({ definition }) => definition.spec.mount).find((mount) => mount !== undefined)
  // The first mount in that order is taken, so a master linked by the resource itself comes before
  // one linked by its parent.
  const linkedMount = linked.map(({ definition }) => definition.spec.mount).find((mount) => mount !== undefined)
  // A mount in the lineage beats one of the linked masters: if the resource has none but its
  // parent does, the parent's is used even when the resource's own master is mounted. Only a list
  // from the lineage is replaced by its host; a linked list stays a list.
  const mount = ownMount === undefined ? linkedMount : isListTarget(ownMount) ? ownMount.host : ownMount
  const slots = mount && slotsOfTarget(context, mount)
  // The name is looked up on this one mount. If it is missing there, the search does not move on
  // to a mount further away.
  if (slots !== undefined) return resolvePropertySlot(context, slots, written, 'existenceProperty')
  const problem =
    `existence property "${written}" could not be resolved — it is not a stable property id, and no local mount is ` +
    'reachable from this resource or its linked master to resolve it by name'
  context.errors.push({ kind: 'invalidBindingValue', context: `${place}.existencePropertyId: ${problem}` })
  // The name is handed back unresolved so that the record can still be completed; the error is
  // already pushed.
  return written
}

/**
 * Turns { field: property name } into pairs of field and property id. The caller's slots decide
 * where names are looked up: among the elements of a list for modelArrayDecode, on the target type
 * itself for elementProjection.
 */
const fieldMappings = (
  context: BuildContext,
  mappings: { readonly [field: string]: string },
  slots: PropertySlots,
  slot: string,
) =>
  Object.entries(mappings).map(([fieldName, name]) => ({
    fieldName,
    targetPropertyId: resolvePropertySlot(context, slots, name, `${slot} "${fieldName}"`),
  }))

/** Bindings that read a whole field of the model back into rows. */
function decoderBindings(
  context: BuildContext,
  { definition: { spec } }: PlannedUserData,
  place: string,
): readonly StoredRecord[] {
  /** The mount that a list names, and the property that it writes there. */
  const target = (list: string, parameterName: string, type: TypeDefinition) => {
    // Fetched once for each call of target and shared by the lookups that follow.
    const slots = slotsOfType(context, type)
    // For the list zuqRefBindings, the parameter "items" and the member "targetKeyProperty" this
    // gives: zuqRefBindings "items" targetKeyProperty.
    const slot = (member: string) => `${list} "${parameterName}" ${member}`
    return {
      targetMountPath: resolveMount(context, type, `${place}.${list}[${parameterName}]`).mountPath,
      slots,
      slot,
      // Looks on the target type itself, so it suits the list property but not the fields of that
      // list's elements.
      property: (name: string, member: string) => resolvePropertySlot(context, slots, name, slot(member)),
    }
  }
  // The kinds come out in this fixed order, and a list missing from the spec adds nothing.
  return [
    ...(spec.zuqRefBindings ?? []).map(({ parameterName, zuqFormat, keyMappings }) => ({
      kind: 'zuqRef',
      parameterName,
      zuqFormat,
      keyMappings: keyMappings.map(({ extractedKeyName, target: type, targetKeyProperty }) => {
        // Resolved for each key mapping and not once per binding, since the mappings of one
        // binding may name different types.
        const { targetMountPath, property } = target('zuqRefBindings', parameterName, type)
        return {
          extractedKeyName,
          targetMountPath,
          targetKeyPropertyId: property(targetKeyProperty, 'targetKeyProperty'),
        }
      }),
    })),
    ...(spec.modelArrayDecodeBindings ?? []).map((binding) => {
      const { parameterName, target: type, targetListProperty, idSourceField } = binding
      const { targetMountPath, property, slot } = target('modelArrayDecodeBindings', parameterName, type)
      const targetPropertyId = property(targetListProperty, 'targetListProperty')
      // The mapped fields belong to the elements of the list, so the id of the list property has
      // to be resolved before their slots can be fetched.
      const elements = elementSlotsOf(context, type, targetPropertyId)
      return {
        kind: 'modelArrayDecode',
        parameterName,
        targetMountPath,
        targetPropertyId,
        ...(idSourceField !== undefined && { idSourceField }),
        fieldMappings: fieldMappings(context, binding.fieldMappings, elements, slot('field')),
      }
    }),
    ...(spec.elementProjectionBindings ?? []).map(({ parameterName, target: type, entries }) => {
      // There is no list property here: projections name properties of the target type. The field
      // names of selectors are stored as written, and only their values are converted.
      const { targetMountPath, slots, slot } = target('elementProjectionBindings', parameterName, type)
      return {
        kind: 'elementProjection',
        parameterName,
        targetMountPath,
        entries: entries.map(({ selectors, projections }) => ({
          selectors: Object.entries(selectors).map(([fieldName, value]) => ({
            fieldName,
            value: storedValue(context, value, slot(`selector "${fieldName}"`)),
          })),
          projections: fieldMappings(context, projections, slots, slot('field')),
        })),
      }
    }),
    ...(spec.transformDecodeBindings ?? []).map(({ parameterName, target: type, targetListProperty, entries }) => {
      const { targetMountPath, property } = target('transformDecodeBindings', parameterName, type)
      const targetPropertyId = property(targetListProperty, 'targetListProperty')
      // Built on the slots of the list's elements and shared by all entries of the binding.
      const readSource = ownValueReader(context, elementSlotsOf(context, type, targetPropertyId))
      const entriesPlace = `${place}.transformDecodeBindings[${parameterName}].entries`
      // The index in the place tells the entries apart, as in
      // transformDecodeBindings[items].entries[0].
      return {
        kind: 'transformDecode',
        parameterName,
        targetMountPath,
        targetPropertyId,
        entries: entries.map((call, index) => invocationRecord(context, call, `${entriesPlace}[${index}]`, readSource)),
      }
    }),
  ]
}

/** Bindings that mark rows of a type by what a player has. */
function projectionBindings(
  context: BuildContext,
  { definition: { spec } }: PlannedUserData,
  place: string,
): readonly StoredRecord[] {
  // Both the key and the property to be marked are looked up on the child type, whose mount is
  // also the target.
  const memberships = (spec.arrayMembershipMappings ?? []).map((mapping) => {
    const { parameterName, child, targetKeyProperty, targetProperty } = mapping
    const slots = slotsOfType(context, child)
    const slot = `arrayMembershipMappings "${parameterName}"`
    return {
      kind: 'arrayMembership',
      parameterName,
      targetMountPath: resolveMount(context, child, `${place}.arrayMembershipMappings[${parameterName}]`).mountPath,
      targetKeyPropertyId: resolvePropertySlot(context, slots, targetKeyProperty, `${slot} targetKeyProperty`),
      targetPropertyId: resolvePropertySlot(context, slots, targetProperty, `${slot} targetProperty`),
    }
  })
  // Needs no key property, only the one to be written on the target type.
  const keys = (spec.keyProjectionBindings ?? []).map(({ parameterName, target, targetProperty }) => ({
    kind: 'keyProjection',
    parameterName,
    targetMountPath: resolveMount(context, target, `${place}.keyProjectionBindings[${parameterName}]`).mountPath,
    targetPropertyId: resolvePropertySlot(
      context,
      slotsOfType(context, target),
      targetProperty,
      `keyProjectionBindings "${parameterName}" targetProperty`,
    ),
  }))
  // Memberships always precede keys. When both are empty the caller leaves the field out of the
  // record.
  return [...memberships, ...keys]
}
