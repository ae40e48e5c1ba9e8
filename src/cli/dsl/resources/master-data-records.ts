/*
 * Turns a planned master data resource into the record that is stored for it. Id, location and
 * parent are taken over from the plan, while the mount, bindings, action programs, links and row
 * scope of the definition are resolved against the build context. Optional parts that come to
 * nothing are left out as keys instead of being stored as undefined or as empty lists.
 */
import { type MasterDataDefinition, resourceOf } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltMasterData } from '#cli/dsl/records/built-package.ts'
import { resolveTargetMount } from '#cli/dsl/references/mounts.ts'
import { resolveResourceReference, resourceRefOf } from '#cli/dsl/references/resource-references.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { materializeActionProgram } from './action-programs.ts'
import type { PlannedMasterData } from './plan-resources.ts'
import { rowScopeSelection } from './row-scopes.ts'
import { runtimeBindings } from './value-bindings.ts'

export function masterDataRecord(context: BuildContext, resource: PlannedMasterData): BuiltMasterData {
  const { definition, id, location, parent, semanticMountName } = resource
  const { mount, bindings, actionProgram, actionPropertyBindings = {}, rowScope } = definition.spec
  const site = { context, resource }
  // Prefix of the places handed to the resolvers, so that each names this resource and the part
  // being resolved.
  const place = `masterDataResource[${id}]`
  // An entry whose program is undefined is skipped: { a: undefined } leaves the list empty, and
  // the field is then missing from the dto.
  const programs = Object.entries(actionPropertyBindings).flatMap(([propertyName, program]) =>
    program === undefined ? [] : [{ propertyName, program: materializeActionProgram(site, program, propertyName) }],
  )
  const resourceLinks = materializeResourceLinks(context, definition, place)
  // The two results part ways: the selection goes into the dto, the owner only beside it.
  const { selection, owner } = rowScopeSelection(context, rowScope, id)
  const dto = {
    id,
    location,
    ...(mount !== undefined && { ownMountPath: resolveTargetMount(context, mount, `${place}.mount`).mountPath }),
    declaredBindings: runtimeBindings(site, bindings),
    ...(actionProgram !== undefined && {
      actionProgram: materializeActionProgram(site, actionProgram, 'actionProgram'),
    }),
    ...(programs.length > 0 && { actionPropertyBindings: programs }),
    ...(resourceLinks !== undefined && { resourceLinks }),
    ...(selection !== undefined && { rowSelection: selection }),
  }
  // The parent and the underscored fields stand next to the dto, so they are no part of the stored
  // shape built above.
  return {
    dto,
    parent,
    ...(semanticMountName !== undefined && { _semanticMountName: semanticMountName }),
    ...(owner !== undefined && { _rowScopePropertyOwner: owner }),
  }
}

/** What the resource takes from others; nothing when it names none. */
function materializeResourceLinks(
  context: BuildContext,
  { spec: { resourceLink, zuqFieldMounts = [] } }: MasterDataDefinition,
  place: string,
): StoredRecord | undefined {
  // An empty list of mounts counts the same as a missing one.
  if (resourceLink === undefined && zuqFieldMounts.length === 0) return undefined
  const resourceRef = resourceLink && resourceRefOf(context, resourceLink, `${place}.resourceLink`)
  // A mounted resource written as a string is taken as the id without a lookup; anything else is
  // resolved to its id.
  const zuqMounts = zuqFieldMounts.map(({ parameterName, mountedResource, keyMappings }) => ({
    parameterName,
    mountedResourceId:
      typeof mountedResource === 'string'
        ? mountedResource
        : resolveResourceReference(context, resourceOf(mountedResource), `${place}.zuqFieldMounts[${parameterName}]`)
            .resourceId,
    keyMappings: keyMappings.map(({ zuqKeyName, sourceKeyName }) => ({ zuqKeyName, sourceKeyName })),
  }))
  return { ...(resourceRef !== undefined && { resourceRef }), ...(zuqMounts.length > 0 && { zuqMounts }) }
}
